/** The lead and the points of a revised summary, with deletions, insertions and the tag of each change. */
import type { ReactNode } from 'react'
import { inOrder } from '../../controls/in-order'
import { useTranslation } from '../../texts/i18n'
import { SummaryLead } from '../prose/conclusion-text'
import { inline, withBreaks } from '../prose/inline'
import { markedProse } from '../prose/marked-prose'
import type { ProseRun } from '../prose/runs'
import type { LabelledChange, LeadPiece, RevisedPoint } from './revise-summary'
import './revision.css'

type TagKind = 'rewrote' | 'added' | 'removed'

const CIRCLED = '①②③④⑤⑥⑦⑧⑨⑩⑪⑫⑬⑭⑮⑯⑰⑱⑲⑳'

type LeadProps = { readonly pieces: readonly LeadPiece[]; readonly seat: string; readonly checked: boolean }

export function Lead({ pieces, seat, checked }: LeadProps) {
  const kinds = new Map(
    pieces.filter((piece) => 'segments' in piece).map((change) => [change.label, kindOf(change)]),
  )
  const drawTag = (label: number) => <Tag label={label} kind={kinds.get(label) ?? 'rewrote'} seat={seat} />
  const runs = pieces.flatMap((piece) =>
    'segments' in piece ? piece.segments.map((run) => ({ ...run, label: piece.label })) : piece,
  )
  const drawPiece = (piece: LeadPiece) =>
    'segments' in piece ? drawChange(piece, drawTag(piece.label)) : drawRun(piece)
  return (
    <SummaryLead checked={checked}>
      {markedProse(runs, drawRun, drawTag) ?? <p>{inOrder(pieces, drawPiece)}</p>}
    </SummaryLead>
  )
}

export function Point({ point, seat }: { readonly point: RevisedPoint; readonly seat: string }) {
  const { status, label, heading, text } = point
  const kind = status === 'added' || status === 'removed' ? status : 'rewrote'
  return (
    <li>
      <b>{inOrder(heading, drawRun)}</b> {markedProse(text, drawRun) ?? inOrder(text, drawRun)}
      {label !== null && <Tag label={label} kind={kind} seat={seat} />}
    </li>
  )
}

function Tag({
  label,
  kind,
  seat,
}: {
  readonly label: number
  readonly kind: TagKind
  readonly seat: string
}) {
  const { t } = useTranslation()
  return (
    <sup className="chat-rv-tag">{`${CIRCLED[label - 1] ?? `(${label})`} ${t(`chat.stream.${kind}`, { seat })}`}</sup>
  )
}

/** The blank lines around a paragraph that came or went count as changed too, but are nothing to show or name. */
function wordedSegments({ segments }: LabelledChange): ProseRun[] {
  return segments.filter(({ text }) => text.trim() !== '')
}

function kindOf(change: LabelledChange): TagKind {
  const segments = wordedSegments(change)
  if (segments.every(({ kind }) => kind === 'ins')) return 'added'
  return segments.every(({ kind }) => kind === 'del') ? 'removed' : 'rewrote'
}

/** The tag stays on the change's last line. After its line feed it would seem to mark the line below. */
function drawChange(change: LabelledChange, tag: ReactNode) {
  const segments = wordedSegments(change)
  return inOrder(segments, (run, place) => {
    if (place < segments.length - 1) return drawRun(run)
    const lineEnd = `${run.text}\n`.indexOf('\n', run.text.trimEnd().length)
    return (
      <>
        {drawRun({ ...run, text: run.text.slice(0, lineEnd) })}
        {tag}
        {drawRun({ kind: 'same', text: run.text.slice(lineEnd) })}
      </>
    )
  })
}

function drawRun({ kind, text }: ProseRun) {
  // A bold stretch that the run's border cuts would otherwise pair with the wrong marker, or show its asterisks.
  const balanced = text.split('**').length % 2 === 0 ? text.replaceAll('**', '') : text
  const content = withBreaks(balanced.split('\n').map((line) => inline(line)))
  if (kind === 'del') return <del className="chat-rv-del">{content}</del>
  return kind === 'ins' ? <ins className="chat-rv-ins">{content}</ins> : content
}
