/**
 * How long a deep synthesis takes to read and web pages take to fence, for ordinary text and for text made to be
 * slow, and whether the time grows with the length only.
 */
import { parseSynthesis } from '../../src/core/chat/answer/synthesis/structured-synthesis'
import { sourceTextForSeat } from '../../src/core/materials/fence/source-fence'
import { CHECKED, SYNTHESIS_CONTEXT } from '../support/questions/checked-version'
import { REPLIES } from '../support/questions/sample-replies'
import { measured } from './measured'
import type { Row } from './rows'

const ROUNDS = 7
const REPLY_CHARS = 200_000
const PAGES = 10
const PAGE_CHARS = 60_000

const ORDINARY = 'Renting costs from 250 a month [S1], and the new orders may not last. '
/** Near-misses of everything that is looked for: fence lines, citations, addresses, numbers. */
const HOSTILE = '== SOURCE S1 EN [S1 https://a.b?! 1,234,56 '

export async function run(): Promise<Row[]> {
  return [
    ...(await rows('synthesis read', REPLY_CHARS, (length) => synthesisReader(length, ORDINARY, ORDINARY))),
    ...(await rows('hostile synthesis read', REPLY_CHARS, (length) => synthesisReader(length, HOSTILE, 'a'))),
    ...(await rows('ten pages fenced', PAGE_CHARS, (length) => pageFencer(length, ORDINARY))),
    ...(await rows('ten hostile pages fenced', PAGE_CHARS, (length) => pageFencer(length, HOSTILE))),
  ]
}

/** `prepare` makes the work for a text of some length; only the work itself is timed. */
async function rows(name: string, length: number, prepare: (length: number) => () => void): Promise<Row[]> {
  const { took: once } = await measured(prepare(length), ROUNDS)
  const { took: tenfold } = await measured(prepare(10 * length), ROUNDS)
  return [
    { name, value: once, unit: 'ms', limit: 50 },
    {
      name: '  time per character at ten times the length',
      value: tenfold / once / 10,
      unit: 'times',
      limit: 2,
    },
  ]
}

/** Reads a reply whose items quote a seat, each with words that the seat wrote but for their end. */
function synthesisReader(length: number, text: string, said: string): () => void {
  const { structure } = REPLIES.structuredSynthesis
  const answer = filled(said, length / 4)
  const item = (number: number) => ({
    ...structure.insights[0],
    // The items grow, not their number: a reply of very many values is refused unread.
    text: filled(text, length / 200),
    seatQuotes: [{ slot: 'A', quote: `${answer.slice(0, 200)}${number}` }],
  })
  const itemChars = JSON.stringify(item(1000)).length
  const insights = Array.from({ length: Math.floor(length / itemChars) }, (_, number) => item(number))
  const reply = { ...REPLIES.structuredSynthesis, structure: { ...structure, insights } }
  const context = { ...SYNTHESIS_CONTEXT, seatAnswers: { A: answer } }
  return () => {
    const { synthesis } = parseSynthesis(reply, 'A', 1, CHECKED, context)
    if (synthesis?.structure?.insights.length !== insights.length) throw new Error('the reply did not read')
  }
}

function pageFencer(length: number, text: string): () => void {
  const page = filled(text, length)
  const source = { finalUrl: null, title: null, contentType: null, fetchedAt: '', truncated: false }
  return () => {
    for (let number = 1; number <= PAGES; number += 1) {
      sourceTextForSeat({ ...source, sourceId: `S${number}` }, page, length)
    }
  }
}

function filled(text: string, length: number): string {
  return text.repeat(Math.ceil(length / text.length)).slice(0, length)
}
