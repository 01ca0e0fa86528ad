/*
 * Runs `sentenceAround` over a table of texts, each with a place in it and what should stand
 * before and behind that place.
 */
import { expect, it } from 'vitest'
import { sentenceAround } from './sentences'

// Blanks after an end mark belong to the sentence before, hence " long. " with its last blank. The
// place "long. Do" touches two sentences, so the rest of both comes back.
it.each<[text: string, place: string, around: readonly [string, string]]>([
  ['Dry it first. It keeps long. Do not freeze it.', 'keeps', ['It ', ' long. ']],
  ['Dry it first. It keeps long. Do not freeze it.', 'It keeps long.', ['', ' ']],
  ['Dry it first. It keeps long. Do not freeze it.', 'long. Do', ['It keeps ', ' not freeze it.']],
  ['他说了。布洛芬有用。多喝水。', '布洛芬', ['', '有用。']],
  ['He said so. Ask Dr. Bell by 31. Mai then.', 'Bell', ['Ask Dr. ', ' by 31. Mai then.']],
  ['Leave at 8 a.m. and change in Ulm. Walk on.', 'Ulm', ['Leave at 8 a.m. and change in ', '. ']],
  ['You keep 80 % (i.e. $800) of it. Good.', '80 %', ['You keep ', ' (i.e. $800) of it. ']],
  ['Es kostet z. B. 9 € bzw. 8 € mit Karte. Gut.', '8 €', ['Es kostet z. B. 9 € bzw. ', ' mit Karte. ']],
  ['Costs:\n3.5 € a day', '€', ['3.5 ', ' a day']],
])('in %j the sentence around %j is %j', (text, place, around) => {
  // Finds the first occurrence, so a place must not occur earlier in its text.
  const start = text.indexOf(place)
  expect(sentenceAround(text, { start, end: start + place.length })).toEqual(around)
})
