/**
 * What the seats write, in words that its reader knows. In their remarks they name claims and sources by ids, as in
 * "S1 contradicts A.c2.v2": a claim is quoted instead, and a source gets the number under which it is listed. A file
 * that they cite anywhere, as in "[M1]", is called by its name.
 */
import { isRecord } from '../../shared/basics/is-record'
import { inOneParagraph } from '../../shared/markdown/quoting'
import type { KeptObjection } from '../../shared/question/answer/deep-synthesis'
import type { QuickItem } from '../../shared/question/answer/quick-answer'
import type {
  AnswerEdit,
  CheckedClaim,
  CheckFinding,
  CrossCheckRecord,
  JudgesWord,
} from '../../shared/question/checks'
import type { ConclusionCheck, VersionState } from '../../shared/question/version-state'
import type { QuestionView } from '../../shared/question/view'
import { citingRemark } from '../../shared/rules/claim-ids'
import { citeText } from './sources/links'
import { addressesOf, comparable } from './sources/source-addresses'

const CITE = /\[(S\d{1,4})\]/g

const FILE_CITE = /\[M[1-9]\d{0,3}(?:[,;、\s]+M[1-9]\d{0,3})*\]/g

type Say = <Text extends string | null | undefined>(text: Text) => Text | string

/** By the view as it was saved, since several parts of the room show the same one. */
const plainViews = new WeakMap<QuestionView, QuestionView>()
/** A version that a push left as it was stays the same object here too, so that nobody compares it in depth. */
const plainVersions = new WeakMap<
  VersionState,
  { readonly sourceKey: string; readonly plain: VersionState }
>()

export function withPlainReferences(saved: QuestionView): QuestionView {
  const known = plainViews.get(saved)
  if (known !== undefined) return known
  const view = plainView(saved)
  plainViews.set(saved, view)
  return view
}

/** Puts a remark into words that is not saved with the version it speaks of. */
export function plainRemarks(view: QuestionView): (version: VersionState, remark: string) => string {
  const sourceIds = sourceIdsOf(view)
  return (version, remark) =>
    fileNames(version.snapshot)(plainWords(version, sourceIds, inOneParagraph(remark)))
}

/** The sources by their ids and addresses. */
type SourceIds = ReadonlyMap<string, string>

function sourceIdsOf({ sources }: QuestionView): SourceIds {
  const names = sources.flatMap(({ record }) => {
    const addresses = addressesOf(record).flatMap((address) => comparable(address) ?? [])
    return [record.sourceId, ...addresses].map((name) => [name, record.sourceId] as const)
  })
  return new Map(names)
}

function plainView(view: QuestionView): QuestionView {
  const sourceIds = sourceIdsOf(view)
  const sourceKey = [...sourceIds.keys()].join()
  const versions = view.versions.map((version) => {
    const known = plainVersions.get(version)
    if (known?.sourceKey === sourceKey) return known.plain
    const say: Say = (text) => text && plainWords(version, sourceIds, text)
    const cite: Say = (text) => text && citedWords(version, sourceIds, inOneParagraph(text))
    const plain = withFileNames(plainVersion(version, say, cite))
    plainVersions.set(version, { sourceKey, plain })
    return plain
  })
  return { ...view, versions }
}

function withFileNames(version: VersionState): VersionState {
  const { snapshot, ...written } = version
  if (snapshot.materials.length === 0) return version
  return { ...mapTexts(written, fileNames(snapshot)), snapshot }
}

/** Puts the names of files in the place of their cites. */
function fileNames({ materials }: VersionState['snapshot']): (text: string) => string {
  const titles = new Map(materials.map(({ id, title }) => [id, title]))
  return (text) =>
    text.replace(FILE_CITE, (cite) => {
      const names = cite.match(/M\d+/g)?.map((id) => titles.get(id)) ?? []
      return names.includes(undefined) ? cite : `(${names.join(', ')})`
    })
}

/** A copy of plain data with each of its texts as `say` words it. */
function mapTexts<Data>(data: Data, say: (text: string) => string): Data
function mapTexts(data: unknown, say: (text: string) => string): unknown {
  if (typeof data === 'string') return say(data)
  if (Array.isArray(data)) return data.map((item) => mapTexts(item, say))
  if (!isRecord(data)) return data
  return Object.fromEntries(Object.entries(data).map(([key, value]) => [key, mapTexts(value, say)]))
}

function plainWords(version: VersionState, sourceIds: SourceIds, text: string): string {
  return citedWords(version, sourceIds, text).replace(CITE, (cite, id: string) =>
    sourceIds.has(id) ? citeText(id) : cite,
  )
}

function citedWords(version: VersionState, sourceIds: SourceIds, text: string): string {
  return citingRemark(version, text, (name) => sourceIds.get(name) ?? sourceIds.get(comparable(name) ?? ''))
}

/** `cite` leaves the references to sources in a text, where it is drawn with them. */
function plainVersion(version: VersionState, say: Say, cite: Say): VersionState {
  const { crossChecks, checked, conclusionChecks, answer, synthesis } = version
  const sayWhy: Say = (reason) => reason && say(inOneParagraph(reason))
  const finding = (each: CheckFinding): CheckFinding => ({
    ...each,
    checkableReason: sayWhy(each.checkableReason),
    proposedCorrection: sayWhy(each.proposedCorrection),
    ...(each.summary && { summary: say(each.summary) }),
    ...(each.news && { news: cite(each.news) }),
  })
  const replied = <Reply extends JudgesWord | KeptObjection>(each: Reply): Reply => ({
    ...each,
    reason: sayWhy(each.reason),
    ...(each.settle && { settle: sayWhy(each.settle) }),
  })
  const edit = <Edit extends AnswerEdit>(each: Edit): Edit => ({
    ...each,
    reason: sayWhy(each.reason),
    ...(each.news && { news: cite(each.news) }),
    ...(each.word && {
      word: { ...replied(each.word), ...(each.word.news && { news: cite(each.word.news) }) },
    }),
  })
  const judged = <Judged extends CheckedClaim | ConclusionCheck>(each: Judged): Judged => ({
    ...each,
    finding: each.finding && finding(each.finding),
    findings: each.findings.map(finding),
  })
  const check = (each: CrossCheckRecord): CrossCheckRecord => ({
    ...each,
    findings: each.findings.map(finding),
    premiseIssue: sayWhy(each.premiseIssue),
    ...(each.otherwise && { otherwise: sayWhy(each.otherwise) }),
    ...(each.edits && { edits: each.edits.map(edit) }),
    ...(each.conclusionFindings && { conclusionFindings: each.conclusionFindings.map(finding) }),
  })
  const row = (item: QuickItem): QuickItem => ({
    ...item,
    qualifier: sayWhy(item.qualifier),
    dispute: item.dispute && {
      ...item.dispute,
      reason: sayWhy(item.dispute.reason),
      proposedCorrection: sayWhy(item.dispute.proposedCorrection),
    },
  })
  return {
    ...version,
    crossChecks: {
      ...(crossChecks.A && { A: check(crossChecks.A) }),
      ...(crossChecks.B && { B: check(crossChecks.B) }),
    },
    checked: checked?.map(judged) ?? null,
    ...(conclusionChecks && {
      conclusionChecks: {
        ...(conclusionChecks.A && { A: judged(conclusionChecks.A) }),
        ...(conclusionChecks.B && { B: judged(conclusionChecks.B) }),
      },
    }),
    ...(answer?.tier === 'quick' && {
      answer: {
        ...answer,
        sections: answer.sections.map((section) => ({ ...section, items: section.items.map(row) })),
        disagreements: answer.disagreements.map(row),
        omitted: answer.omitted.map(row),
        ...(answer.summaryEdits && { summaryEdits: answer.summaryEdits.map(edit) }),
      },
    }),
    ...(synthesis?.news && { synthesis: { ...synthesis, news: cite(synthesis.news) } }),
    ...(answer?.tier === 'deep' && {
      answer: {
        ...answer,
        ...(answer.news && { news: cite(answer.news) }),
        reservations: answer.reservations.map(sayWhy),
        ...(answer.kept && {
          kept: answer.kept.map((each) => ({ ...replied(each), objection: sayWhy(each.objection) })),
        }),
      },
    }),
  }
}
