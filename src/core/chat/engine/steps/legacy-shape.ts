/**
 * A seat whose reply does not fit its form is asked once more, in an earlier and plainer form. That it was is
 * kept as a diagnostic, so the seat gets that form in later windows of the version too.
 */
import type { Diagnostic } from '../../../../shared/question/diagnostic'
import type { VersionState } from '../../../../shared/question/version-state'
import type { AnswerPhase, SeatSlot } from '../../../../shared/question/vocabulary'
import type { EngineView } from './engine-view'

type ReplyKind = 'answer' | 'check'
type RetriedPhase = AnswerPhase | 'cross_check'

const FELL_BACK = 'reply_shape_fallback'

/** Remembers that the seat's reply gave nothing, when `diagnostics` blame its form. */
export function noteFormatFailure(
  engine: EngineView,
  version: VersionState,
  slot: SeatSlot,
  kind: ReplyKind,
  diagnostics: readonly Diagnostic[],
): void {
  if (!diagnostics.some(({ code }) => code === 'reply_invalid')) return
  const failures = engine.formatFailures.get(version) ?? new Set()
  engine.formatFailures.set(version, failures.add(`${slot}:${kind}`))
}

/** The seats that get their one retry now. */
export function takeFormatFailures(
  engine: EngineView,
  version: VersionState,
  kind: ReplyKind,
  phase: RetriedPhase,
): SeatSlot[] {
  const retried: SeatSlot[] = []
  for (const slot of engine.seating.slots) {
    const hasFailed = engine.formatFailures.get(version)?.delete(`${slot}:${kind}`)
    if (!hasFailed || replyShapeOf(version, slot, phase) === 'legacy') continue
    version.diagnostics.push({ code: FELL_BACK, slot, detail: phase })
    retried.push(slot)
  }
  return retried
}

export function replyShapeOf(
  version: VersionState,
  slot: SeatSlot,
  phase: RetriedPhase,
): 'legacy' | undefined {
  const fellBack = version.diagnostics.some(
    (noted) => noted.code === FELL_BACK && noted.slot === slot && noted.detail === phase,
  )
  return fellBack ? 'legacy' : undefined
}
