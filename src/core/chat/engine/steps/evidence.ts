/**
 * The deep tier's third step: the seats propose pages for the claims that still lack one. It never fails, and
 * leaves the wait for those pages to the organise step.
 */
import { parseUrl } from '../../../../shared/basics/parse-url'
import type { CheckedClaim, CheckFinding, CheckVerdict } from '../../../../shared/question/checks'
import type { EvidenceProposal, VersionState } from '../../../../shared/question/version-state'
import { citingRemark } from '../../../../shared/rules/claim-ids'
import { supportedClaims } from '../../../../shared/rules/verdicts/claim-marks'
import { evidenceReplySchema } from '../../../seats/reply/check-reply'
import { readReply } from '../../../seats/reply/read-reply'
import { EVIDENCE_URLS_MAX, type EvidenceTarget, evidenceRequest } from '../../prompts/requests/sources'
import type { PhaseCall, StepResult } from '../../runner/phase-call'
import { present } from '../../version/version-state'
import { allowedAddresses } from './allowed-addresses'
import type { EngineView } from './engine-view'
import { registerPages } from './pages'

const EVIDENCE_TARGETS_MAX = 8
const HOSTS_MAX = 20

export async function evidenceStep(engine: EngineView, version: VersionState): Promise<StepResult> {
  const { registry, budget } = engine
  const { snapshot, checked } = version
  if (snapshot.tier !== 'deep' || checked === null || !registry.fetchesPages) return 'done'
  if (version.sourceConfirmationDone === true || version.synthesis !== null || version.answer !== null)
    return 'done'

  const fetchPages = ({ candidateUrls }: EvidenceProposal) => {
    if (candidateUrls.length > 0) void registerPages(engine, version, candidateUrls, { keepLate: true })
  }
  // An earlier window may have ended before it had fetched them.
  for (const proposal of present(version.evidence ?? {})) fetchPages(proposal)

  const materialIds = new Set(snapshot.materials.map((material) => material.id))
  const supported = new Set(present(version.crossChecks).flatMap(supportedClaims))
  const open = checked.filter(({ claim }) => !supported.has(claim.claimId))
  const targets = evidenceTargets(open, registry.fetchedIds(), materialIds, settledByPage(engine, version))
  if (targets.length === 0) return 'done'
  const hosts = fetchedHosts(engine)
  const calls = engine.seating.slots
    .filter((slot) => version.evidence?.[slot] === undefined)
    .map((slot): PhaseCall<EvidenceProposal> => {
      const request = evidenceRequest(snapshot, slot, targets, hosts, budget)
      return {
        slot,
        phase: 'evidence',
        request,
        parse: (reply, _producer, searched) => {
          const proposal = parseEvidence(reply)
          if (proposal === null) return null
          return {
            ...proposal,
            candidateUrls: allowedAddresses(engine, version, request, searched, proposal.candidateUrls),
          }
        },
      }
    })
  const { interrupted } = await engine.runner.run(version, calls, (slot, proposal) => {
    version.evidence = { ...version.evidence, [slot]: proposal }
    fetchPages(proposal)
  })
  return interrupted ? 'interrupted' : 'done'
}

/** First the claims that a check wants a source for, then those that offer evidence and rest on none. */
export function evidenceTargets(
  checked: readonly CheckedClaim[],
  fetchedIds: ReadonlySet<string>,
  materialIds: ReadonlySet<string>,
  isSettled: (row: CheckedClaim) => boolean = () => false,
): EvidenceTarget[] {
  // No page settles a sum.
  const live = checked.filter(
    (row) => row.replacedBy === undefined && row.source === undefined && row.claim.kind !== 'calculation',
  )
  const isChallenged = (row: CheckedClaim) => row.findings.some((finding) => finding.requiresNewEvidence)
  const isUnsourced = (row: CheckedClaim) =>
    row.claim.dimension === 'evidence' &&
    !row.claim.evidenceIds.some((id) => fetchedIds.has(id) || materialIds.has(id)) &&
    !isSettled(row)
  const challenged = live.filter(isChallenged)
  const unsourced = live.filter((row) => !isChallenged(row) && isUnsourced(row))
  return [
    ...challenged.map((claim): EvidenceTarget => ({ claim, reason: 'challenged' })),
    ...unsourced.map((claim): EvidenceTarget => ({ claim, reason: 'unsourced' })),
  ].slice(0, EVIDENCE_TARGETS_MAX)
}

/** With these verdicts, the page that a finding names has not decided the claim. */
const LEAVES_OPEN: ReadonlySet<CheckVerdict> = new Set(['not_checked', 'unsupported'])

/** Whether a check has judged the claim by a page or a file that is here. The check may name it only in its text. */
function settledByPage({ registry }: EngineView, version: VersionState): (row: CheckedClaim) => boolean {
  const ids = [...registry.citable(version.snapshot.materials)]
  const idOf = (name: string) => (ids.includes(name) ? name : registry.idOf(name))
  const cites = ({ evidenceIds, checkableReason, proposedCorrection }: CheckFinding) => {
    const words = citingRemark(version, `${checkableReason} ${proposedCorrection ?? ''}`, idOf)
    return ids.some((id) => evidenceIds.includes(id) || words.includes(`[${id}]`))
  }
  const support = present(version.crossChecks).flatMap(({ sourceSupport }) => sourceSupport)
  return ({ claim, findings }) =>
    support.some(({ claimId, judgement }) => claimId === claim.claimId && judgement === 'contradicts') ||
    findings.some((finding) => !LEAVES_OPEN.has(finding.verdict) && cites(finding))
}

export function parseEvidence(reply: unknown): EvidenceProposal | null {
  const read = readReply(evidenceReplySchema, reply)
  if (!read.success) return null
  const addresses = read.data.candidateUrls
    .map((address) => address.trim())
    .filter((address) => address !== '')
  return { candidateUrls: addresses.slice(0, EVIDENCE_URLS_MAX), notes: read.data.notes }
}

/** The sites that the question has pages of already. */
export function fetchedHosts({ registry }: Pick<EngineView, 'registry'>): string[] {
  const hosts = registry
    .fetched()
    .flatMap((page) => parseUrl(page.finalUrl ?? page.requestUrl)?.hostname ?? [])
  return [...new Set(hosts)].slice(0, HOSTS_MAX)
}
