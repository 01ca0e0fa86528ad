/** The sources of earlier messages that a version speaks of, by id or by address, so that its seats can read them again. */
import type { QuestionSnapshot } from '../../../shared/question/snapshot'
import type { VersionState } from '../../../shared/question/version-state'
import { extractUrls, normalizeUrl } from '../../../shared/web-addresses'
import { latestUserMessage } from './snapshot'
import { present } from './version-state'

/** The sources that the user's latest message names. The user reads "[3]" where the source is S3. */
export function sourcesNamedByUser(snapshot: QuestionSnapshot): Set<string> {
  const { text } = latestUserMessage(snapshot) ?? { text: '' }
  const numbers = [...text.matchAll(/\[(\d{1,4})\]/g)].map(([, number]) => `S${number}`)
  return new Set([...numbers, ...inNormalForm(extractUrls(text))])
}

/** The sources that the user or the version's own answers name, since the other seat checks these answers. */
export function sourcesNamedIn({ snapshot, initial, evidence = {} }: VersionState): Set<string> {
  const answers = present(initial)
  return new Set([
    ...sourcesNamedByUser(snapshot),
    ...answers.flatMap(({ claims }) => claims.flatMap(({ evidenceIds }) => evidenceIds)),
    ...inNormalForm([...answers, ...present(evidence)].flatMap(({ candidateUrls }) => candidateUrls)),
  ])
}

function inNormalForm(addresses: readonly string[]): string[] {
  return addresses.map(normalizeUrl).filter((address) => address !== null)
}
