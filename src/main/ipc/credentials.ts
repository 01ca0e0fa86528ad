/** The requests about API keys. A key goes in and never comes out: the window learns only which are stored. */
import type { ModelDiscovery } from '../../core/seats/discovery/model-discovery'
import type { AgentKeyStatus, ByokCredentialStatus } from '../../shared/ipc/answer-types'
import type { KeyName } from '../../shared/ipc/limits'
import type { CredentialStore } from '../stores/credentials'
import type { HandleRequest } from './answer-channel'

/**
 * The order here is also the order of `missingProviders`.
 */
const CREDENTIAL_AGENT_KINDS = ['claude', 'codex'] as const
type CredentialAgentKind = (typeof CREDENTIAL_AGENT_KINDS)[number]

export function registerCredentialsIpc(
  handle: HandleRequest,
  credentials: CredentialStore,
  models: ModelDiscovery | undefined,
): void {
  handle('credentials.status', () => byokCredentialStatus(credentials.status()))
  handle('credentials.set', async ({ provider, value }) => {
    // Must come before the key is stored. If unlocking rejects, nothing is saved and no search for
    // models begins.
    await credentials.unlock()
    credentials.set(provider, value)
    // Not awaited, so the answer does not hang on the vendor. That is possible because
    // `lookForModels` catches its own failures.
    void lookForModels(models, provider)
    return { saved: true } as const
  })
  handle('credentials.clear', ({ provider }) => {
    credentials.clear(provider)
    // A removed key changes what can be found as well, so the search is told of it too.
    void lookForModels(models, provider)
    return { cleared: true } as const
  })
}

function credentialProviderOf(kind: CredentialAgentKind): 'anthropic' | 'openai' {
  return kind === 'claude' ? 'anthropic' : 'openai'
}

/**
 * Only the two providers behind the agents decide about `blocked`. With an `anthropic` key and no
 * `openai` key, `missingProviders` is `['openai']`, `effectiveSource` is `blocked`, and of the
 * agents only `codex` is blocked. Other missing keys change nothing there.
 */
export function byokCredentialStatus(presence: Readonly<Record<KeyName, boolean>>): ByokCredentialStatus {
  const missingProviders = CREDENTIAL_AGENT_KINDS.map(credentialProviderOf).filter((name) => !presence[name])
  const { anthropic, openai, ...others } = presence
  return {
    anthropic,
    openai,
    source: 'byok',
    ...others,
    effectiveSource: missingProviders.length > 0 ? 'blocked' : 'byok',
    missingProviders,
    claude: agentStatus(anthropic),
    codex: agentStatus(openai),
  }
}

function agentStatus(keyPresent: boolean): AgentKeyStatus {
  return {
    source: 'byok',
    effectiveSource: keyPresent ? 'byok' : 'blocked',
    keyPresent,
    blocked: !keyPresent,
  }
}

/** Never rejects: the key is stored or gone, whatever the vendor says about its models. */
async function lookForModels(models: ModelDiscovery | undefined, provider: string): Promise<void> {
  // The `await` keeps a rejection inside this `try`. Without a discovery service there is nothing
  // to wait for.
  try {
    await models?.keyChanged(provider)
  } catch {
    // Model discovery logs its own failures.
  }
}
