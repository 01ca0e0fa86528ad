/** Answers of the main process for component tests. */
import { CONSENT_PROVIDER_IDS } from '../../../src/shared/consent'
import type { ByokCredentialStatus, ConsentStatusView } from '../../../src/shared/ipc/answer-types'
import type { ModelCatalogView } from '../../../src/shared/seats/model-catalog-view'

/**
 * Builds whole answers from the few fields a test cares about: a state without keys, a consent
 * view and a model catalogue. This row is one object that both vendors share below, so a test that
 * needs another should spread it into a new one.
 */
const NO_KEY = { source: 'byok', effectiveSource: 'blocked', keyPresent: false, blocked: true } as const

export const NO_KEYS: ByokCredentialStatus = {
  anthropic: false,
  openai: false,
  source: 'byok',
  effectiveSource: 'blocked',
  missingProviders: ['anthropic', 'openai'],
  claude: NO_KEY,
  codex: NO_KEY,
}

type ConsentRow = ConsentStatusView['providers'][number]

/** Every vendor needs consent at epoch 0, but for the rows given. */
export function consentView({ providers = [], ...rest }: Partial<ConsentStatusView> = {}): ConsentStatusView {
  // Providers come from the shared list of ids: one row given replaces its default, and a row for
  // an unknown provider is dropped.
  const rowOf = (provider: ConsentRow['provider']): ConsentRow =>
    providers.find((row) => row.provider === provider) ?? { provider, state: 'needed', epoch: 0 }
  // The rest is spread last, so a given storage or copyVersion wins.
  return { copyVersion: '3', storage: 'ok', pending: [], providers: CONSENT_PROVIDER_IDS.map(rowOf), ...rest }
}

/** A catalogue in which Anthropic lists these models. */
export function catalogView(ids: readonly string[], added: readonly string[] = []): ModelCatalogView {
  // Source and diff carry the same key, which ties the added ids to this source.
  const key = 'anthropic:api'
  return {
    checking: false,
    sources: [
      { key, origin: 'vendor-api', checkedAt: 1, models: ids.map((id) => ({ id, displayName: id })) },
    ],
    diffs: [{ key, added, removed: [] }],
    clis: [],
    signed: { bundled: 'rejected', remote: 'disabled' },
    notice: false,
  }
}
