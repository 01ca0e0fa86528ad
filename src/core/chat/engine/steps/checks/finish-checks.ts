/** Enters a check into the version. When both are in, marks every claim of the version and tests its quotes. */
import type { CheckedClaim, CrossCheckRecord } from '../../../../../shared/question/checks'
import type { SeatIdentity } from '../../../../../shared/question/identity'
import type { VersionState } from '../../../../../shared/question/version-state'
import { substantiveFindings } from '../../../../../shared/rules/verdicts/check-verdicts'
import { checkConclusion, markClaims } from '../../../../../shared/rules/verdicts/claim-marks'
import { sourceLayers } from '../../../answer/sources/source-layers'
import { reconciledCheck } from '../../../checking/edit-reading'
import { note } from '../../../version/version-state'
import { fetchFound } from '../changes/found-pages'
import { closeSharedChanges } from '../changes/last-words'
import type { EngineView } from '../engine-view'
import { historyLayOut } from '../layout'
import { quoteChecks, withWrittenQuotes } from '../quotes'
import { blindChecks, holdBlindChecks } from './blind-checks'
import { askLastWords } from './last-word'

export async function recordCheck(
  engine: EngineView,
  version: VersionState,
  check: CrossCheckRecord,
  producer: SeatIdentity,
): Promise<void> {
  const { reviewer, findings, sourceSupport, questionVersion } = check
  version.crossChecks[reviewer] = check
  void fetchFound(engine, version)
  try {
    await engine.registry.recordSupport(
      sourceSupport,
      (judge) => `${judge}:${producer.vendor}`,
      questionVersion,
    )
    await finishChecks(engine, version)
    await historyLayOut(engine, version)
  } finally {
    // Told last, since no later event comes to show the marks and, in a version that was overtaken, the reply.
    engine.tell(version, {
      type: 'cross_check_landed',
      reviewer,
      findings: findings.length,
      substantive: substantiveFindings(check),
    })
  }
  if (version.checked === null) return
  // Asked at once, even while the organiser still writes its plan: a wrong draft stays on the screen until its author has
  // spoken. The organise step waits for the same promise, and meets its failure.
  askLastWords(engine, version).catch(() => {})
}

/** `blind` says what to do about checks that saw no page: leave them to the cross-check step, hold or keep them. */
export async function finishChecks(
  engine: EngineView,
  version: VersionState,
  blind: 'defer' | 'hold' | 'keep' = 'defer',
): Promise<void> {
  if (version.checked !== null) return
  if (blind === 'defer' && blindChecks(engine, version).length > 0) return
  if (blind === 'hold') holdBlindChecks(version)
  const { A: answerOfA, B: answerOfB } = version.initial
  const { A: checkByA, B: checkByB } = version.crossChecks
  if (!answerOfA || !answerOfB || !checkByA || !checkByB) return

  // Before the marks: a version that is saved with them counts as checked, and never comes here again.
  const { questionVersion } = version.snapshot
  const checked: CheckedClaim[] = []
  for (const entry of [...markClaims(answerOfA, checkByB), ...markClaims(answerOfB, checkByA)]) {
    checked.push({ ...entry, claim: await withWrittenQuotes(engine, entry.claim, questionVersion) })
  }
  const claims = checked.map(({ claim }) => claim)
  const quotes = await quoteChecks(engine, claims, questionVersion)
  // The arrival of the other check may have finished this meanwhile.
  if (version.checked !== null) return

  const checks = [checkByA, checkByB]
  if (version.snapshot.tier === 'quick') {
    const answers = { A: answerOfA, B: answerOfB }
    version.crossChecks = {
      A: reconciledCheck(checkByA, checkByB, answers),
      B: reconciledCheck(checkByB, checkByA, answers),
    }
    closeSharedChanges(version)
  }
  version.checked = checked
  version.conclusionChecks = {
    A: checkConclusion(answerOfA, checkByB),
    B: checkConclusion(answerOfB, checkByA),
  }
  if (checks.some((check) => check.unjudgedEssential.length > 0)) note(version, 'essential_claims_unjudged')
  if (checks.some((check) => (check.cappedTargets ?? []).length > 0)) note(version, 'findings_capped')
  version.quoteChecks = quotes
  version.sources = sourceLayers(checked, checks, quotes, engine.registry)
}
