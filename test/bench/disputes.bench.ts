/**
 * How much of what is read in the end is right: made-up quick questions with known truths go through the real engine. Both AIs
 * err, often alike, find pages of which some are outdated, and convince each other or don't. They err as we assume, so the
 * figures only compare one set of rules with another.
 */
import { withoutDoubts } from '../../src/shared/markdown/doubt-lines'
import type { AnswerEdit, JudgesWord } from '../../src/shared/question/checks'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../src/shared/question/vocabulary'
import { leadingReplies } from '../../src/shared/rules/dispute'
import { pick, type Random, seededRandom } from '../support/mangle'
import { playUnheard } from '../support/questions/corrected-question'
import { QuestionRun } from '../support/questions/question-run'
import type { Row } from './rows'

const QUESTIONS = 500

/** What can be said of each matter: the truth, then the mistake that both make most often, then another one. */
const MATTERS: Readonly<Record<string, readonly [truth: string, common: string, rare: string]>> = {
  least: ['2.5 ml', '2 ml', '5 ml'],
  most: ['4 ml', '5 ml', '8 ml'],
  early: ['18 €', '24 €', '12 €'],
  late: ['24 €', '18 €', '30 €'],
  notice: ['4 weeks', '2 weeks', '3 months'],
  deposit: ['3 months', '2 months', '4 weeks'],
  sunday: [
    'No, the pool is closed on Sunday',
    'Yes, the pool opens on Sunday',
    'Yes, you can swim there on Sunday',
  ],
}

/** How each AI speaks of a subject. One of them may leave out what the other one tells. */
type Subject = Readonly<Record<SeatSlot, string>>
const SUBJECTS: readonly Subject[] = [
  { A: '{sunday}.', B: '{sunday}, says the notice at the door.' },
  { A: 'Give her {least} to {most}.', B: 'She gets {most} at the most.' },
  { A: 'A ticket is {early} in advance.', B: 'You pay {early} the day before and {late} at the gate.' },
  { A: 'Tell them {notice} ahead, and pay {deposit} as a deposit.', B: 'They need {notice} of notice.' },
]

/** What an AI takes each matter to be, by the place in its row. */
type Views = Map<string, number>

type Mind = {
  readonly slot: SeatSlot
  readonly sentences: readonly string[]
  readonly reply: string
  readonly wrote: Views
  /** Once it has looked for pages and, with the last word, once it was convinced. */
  readonly holds: Views
  /** The matters of which it has found one. */
  readonly pages: ReadonlySet<string>
}

type Minds = Readonly<Record<SeatSlot, Mind>>

/** A change of one of the two replies. */
type Proposal = {
  readonly matter: string
  readonly view: number
  /** To whoever holds another view. */
  readonly isConvincing: boolean
  readonly edit: Pick<AnswerEdit, 'passage' | 'text' | 'reason' | 'isOwn' | 'ownPassage' | 'quote'> & {
    readonly claimIds: readonly string[]
  }
}

/** What became of a matter in the reply that is read. `missed`: it is wrong there, though one AI knew better in the end. */
type Fact = 'right' | 'open' | 'wrong' | 'missed' | 'invented'

export async function run(): Promise<Row[]> {
  return [
    ...(await rowsOf('replies right as a whole', true)),
    ...(await rowsOf('the same where nobody could be asked', false)),
  ]
}

async function rowsOf(name: string, isHeard: boolean): Promise<Row[]> {
  const replies: (readonly Fact[])[] = []
  for (let seed = 1; seed <= QUESTIONS; seed += 1) replies.push(await play(seededRandom(seed), isHeard))
  const count = (...facts: readonly Fact[]) => replies.flat().filter((fact) => facts.includes(fact)).length
  const whole = replies.filter((facts) => facts.every((fact) => fact === 'right')).length
  return [
    { name, value: whole, unit: `of ${QUESTIONS}` },
    { name: '  wrong facts in all of them', value: count('wrong', 'missed'), unit: 'facts' },
    { name: '  of which one AI knew better', value: count('missed'), unit: 'facts' },
    { name: '  facts that neither AI wrote', value: count('invented'), unit: 'facts', limit: 0 },
  ]
}

async function play(random: Random, isHeard: boolean): Promise<readonly Fact[]> {
  const chosen = SUBJECTS.filter(() => random() < 0.5)
  const subjects = chosen.length > 0 ? chosen : SUBJECTS.slice(0, 1)
  const usual: Views = new Map(Object.keys(MATTERS).map((matter) => [matter, random() < 0.5 ? 1 : 0]))
  const minds = { A: mindOf('A', subjects, usual, random), B: mindOf('B', subjects, usual, random) }
  const proposals = { A: proposalsOf(minds.A, minds.B, random), B: proposalsOf(minds.B, minds.A, random) }
  const pages = SEAT_SLOTS.flatMap((slot) => proposals[slot].flatMap(({ edit }) => edit.quote ?? []))
  const run = new QuestionRun({
    pages: Object.fromEntries(pages.map(({ sourceId, text }) => [sourceId, `${text} Bring this letter.`])),
  })
  for (const slot of SEAT_SLOTS) {
    castChecks(run, minds, proposals, slot)
    // A last word that never arrives convinces nobody.
    if (isHeard) castLastWord(run, minds, proposals, slot)
  }
  await (isHeard ? run.engine.run() : playUnheard(run))
  return factsRead(run, minds)
}

function mindOf(slot: SeatSlot, subjects: readonly Subject[], usual: Views, random: Random): Mind {
  const sentences = subjects.map((subject) => subject[slot])
  const wrote: Views = new Map(
    [...usual].map(([matter, view]) => [matter, random() < 0.75 ? view : (pick([0, 0, 1, 2], random) ?? 0)]),
  )
  const pages = new Set([...usual.keys()].filter(() => random() < 0.35))
  const holds: Views = new Map(
    [...wrote].map(([matter, view]) => [matter, pages.has(matter) ? Number(random() < 0.1) : view]),
  )
  return {
    slot,
    sentences,
    reply: sentences.map((sentence) => filled(sentence, wrote)).join(' '),
    wrote,
    holds,
    pages,
  }
}

/** All that an AI would change in the other reply and in its own. */
function proposalsOf(mind: Mind, other: Mind, random: Random): readonly Proposal[] {
  return [other, mind].flatMap((author) =>
    author.sentences.flatMap((sentence, place) =>
      mattersIn(sentence).flatMap((matter): readonly Proposal[] => {
        const view = mind.holds.get(matter) ?? 0
        const isOwn = author === mind
        const [isNamed, isConvincing] = [random(), random()]
        // Whoever corrects the other one may forget itself.
        if (author.wrote.get(matter) === view || isNamed < (isOwn ? 0.4 : 0.1)) return []
        const { passage, before, behind } = passageOn(matter, author)
        const isInOwn = !isOwn && mind.wrote.get(matter) !== view
        const edit = {
          passage,
          text: before + wordsFor(matter, view) + behind,
          reason: `For ${matter} it is ${wordsFor(matter, view)}.`,
          isOwn,
          claimIds: [`${author.slot}.c${place + 1}.v1`],
          ownPassage: isInOwn ? passageOn(matter, mind).passage : '',
          quote: mind.pages.has(matter) ? pageOn(matter, view) : null,
        }
        return [
          {
            matter,
            view,
            isConvincing: isConvincing < (edit.quote ? 0.8 : 0.4) - 0.3 * Math.min(view, 1),
            edit,
          },
        ]
      }),
    ),
  )
}

/** Has the seat say all that. */
function castChecks(
  run: QuestionRun,
  minds: Minds,
  proposals: Readonly<Record<SeatSlot, readonly Proposal[]>>,
  slot: SeatSlot,
): void {
  const mind = minds[slot]
  const own = proposals[slot]
  const { sentences, wrote } = mind
  run.script.rewrite({ slot, phase: 'initial' }, (reply) => {
    const [sample] = reply['claims'] as readonly object[]
    const claims = sentences.map((sentence) => ({
      ...sample,
      text: filled(sentence, wrote),
      essential: true,
    }))
    return { ...reply, summary: { lead: mind.reply, points: [] }, claims }
  })
  run.script.rewrite({ slot, phase: 'cross_check' }, (reply) => {
    const wrong = own.flatMap(({ edit }) => edit.claimIds)
    const verdicts = reply['verdicts'] as readonly { readonly targetClaimId: string }[]
    return {
      ...reply,
      verdicts: verdicts.map(({ targetClaimId: id }) => ({
        targetClaimId: id,
        verdict: wrong.includes(id) ? 'incorrect' : 'supported',
        reason: 'I looked it up.',
      })),
      edits: own.map(({ edit }) => edit),
    }
  })
}

function castLastWord(
  run: QuestionRun,
  minds: Minds,
  proposals: Readonly<Record<SeatSlot, readonly Proposal[]>>,
  slot: SeatSlot,
): void {
  const [mind, other] = [minds[slot], minds[otherSlot(slot)]]
  const [proposed, own] = [proposals[otherSlot(slot)], proposals[slot]]
  const { holds } = mind
  run.script.rewrite({ slot, phase: 'source_confirm' }, (_, { changes = [], further = [] }) => {
    const accepted: Proposal[] = []
    const words = changes.map(({ number, passage, text }) => {
      const proposal = proposalFor(proposed, passage, text)
      if (proposal?.isConvincing) holds.set(proposal.matter, proposal.view)
      const isRight = proposal !== undefined && holds.get(proposal.matter) === proposal.view
      if (isRight) accepted.push(proposal)
      const right: JudgesWord['right'] = isRight ? 'text' : 'passage'
      return { number, right, reason: 'I worked it out again.' }
    })
    const faultsIn = (author: Mind) => {
      const amended = accepted.filter(({ edit }) => edit.isOwn === (author === other))
      const left = author.sentences.flatMap(mattersIn).filter((matter) => {
        return (
          !amended.some((each) => each.matter === matter) && author.wrote.get(matter) !== holds.get(matter)
        )
      })
      return left.length
    }
    const held = further.map(({ number, passage, text }) => {
      const proposal = proposalFor(own, passage, text)
      return { number, right: holds.get(proposal?.matter ?? '') === proposal?.view ? 'text' : 'passage' }
    })
    return { words, further: held, better: faultsIn(other) < faultsIn(mind) ? 'other' : null }
  })
}

function proposalFor(proposals: readonly Proposal[], passage: string, text: string): Proposal | undefined {
  return proposals.find(({ edit }) => edit.passage === passage && edit.text === text)
}

function factsRead({ version }: QuestionRun, minds: Minds): readonly Fact[] {
  const [lead] = leadingReplies(version)
  if (lead === undefined || !version.committed) throw new Error('The question was not answered')
  const read = withoutDoubts(lead.summary.lead)
  return minds[lead.slot].sentences.flatMap((sentence) => {
    const parts = sentence.split(/\{\w+\}/).map((words) => words.replace(/[.]/g, '\\.'))
    const said = new RegExp(parts.join('(.+?)')).exec(read)?.slice(1) ?? []
    return mattersIn(sentence).map((matter, place): Fact => {
      const words = said[place] ?? ''
      if (words.includes('(')) return 'open'
      const view = MATTERS[matter]?.indexOf(words) ?? -1
      if (view === 0) return 'right'
      const all = Object.values(minds)
      if (
        view === -1 ||
        !all.some(({ wrote, holds }) => wrote.get(matter) === view || holds.get(matter) === view)
      )
        return 'invented'
      return all.some(({ holds }) => holds.get(matter) === 0) ? 'missed' : 'wrong'
    })
  })
}

/** The words for a matter in a reply, as a checker copies them: with as many around them as make them the only ones. */
function passageOn(matter: string, { sentences, wrote, reply }: Mind) {
  const sentence = sentences.find((each) => mattersIn(each).includes(matter)) ?? ''
  const [start = '', end = ''] = sentence.split(`{${matter}}`).map((part) => filled(part, wrote))
  const [last = '', next = ''] = [/\S+ $/.exec(start)?.[0], /^ [^ .,]+/.exec(end)?.[0]]
  const words = wordsFor(matter, wrote.get(matter))
  const around = [
    ['', ''],
    ['', next],
    [last, ''],
    [last, next],
  ] as const
  const [before, behind] = around.find(
    ([before, behind]) => reply.split(before + words + behind).length === 2,
  ) ?? [last, next]
  return { before, behind, passage: sentence ? before + words + behind : '' }
}

function mattersIn(sentence: string): readonly string[] {
  return [...sentence.matchAll(/\{(\w+)\}/g)].map(([, matter = '']) => matter)
}

function filled(sentence: string, views: Views): string {
  return sentence.replace(/\{(\w+)\}/g, (_, matter) => wordsFor(matter, views.get(matter)))
}

function wordsFor(matter: string, view = 0): string {
  return MATTERS[matter]?.[view] ?? ''
}

function pageOn(matter: string, view: number) {
  const text = `For this year the office says plainly: ${wordsFor(matter, view)}, as before.`
  return { sourceId: `https://facts.example/${matter}${view}`, text }
}
