/**
 * The window's way to the consent service. Inputs are checked before they are sent and replies when they
 * arrive, and whatever goes wrong leaves as a `ConsentClientError`.
 */
import { z } from 'zod'
import { isRecord } from '../../shared/basics/is-record'
import { CONSENT_NOT_SAVED, CONSENT_PROVIDER_IDS, CONSENT_REVOKE_NOT_SAVED } from '../../shared/consent'
import type { ConsentStatusView } from '../../shared/ipc/answer-types'
import { ipcErrorCode } from '../../shared/ipc/failure'
import {
  consentAcceptInputSchema,
  consentRevokeInputSchema,
  consentStatusInputSchema,
} from '../../shared/ipc/inputs/consent'
import type { WindowBridge } from '../../shared/ipc/window-bridge'
import { isSeatVendor, type SeatVendor } from '../../shared/seats/seat-providers'
import { invoke } from '../state/bridge'

export type ConsentClient = {
  /** With `takePending` the main process forgets the pending vendors once it has named them. */
  status(options?: { readonly takePending?: boolean }): Promise<ConsentStatusView>
  /** "stale" when the wording or the vendor's epoch has moved on; nothing is stored then. */
  accept(provider: SeatVendor, copyVersion: string, epoch: number): Promise<'saved' | 'stale'>
  /** `aborted` counts the vendor's requests that were cut off. */
  revoke(provider: SeatVendor): Promise<{ readonly aborted: number }>
}

/**
 * The two "not saved" kinds stand for codes of the main process; other failed requests end as
 * "failed".
 */
type FailureKind = 'invalid_input' | 'bad_reply' | 'not_saved' | 'revoke_not_saved' | 'failed'

export class ConsentClientError extends Error {
  override readonly name = 'ConsentClientError'
  readonly kind: FailureKind
  readonly code: string | undefined

  constructor(kind: FailureKind, code?: string) {
    // The code joins the message only when there is one, as in "failed: NO_BRIDGE"; otherwise the
    // message is the kind alone.
    super(code === undefined ? kind : `${kind}: ${code}`)
    this.kind = kind
    this.code = code
  }
}

const count = z.int().min(0)
const providerId = z.enum(CONSENT_PROVIDER_IDS)

/**
 * The refinement ties both record fields to the state. With "needed" both must be absent, so an
 * acceptedAtMs of 1 is refused; with "granted" or "outdated" both must be there, so a missing
 * version is refused too.
 */
const providerStatusSchema = z
  .strictObject({
    provider: providerId,
    state: z.enum(['granted', 'needed', 'outdated']),
    epoch: count,
    acceptedAtMs: count.optional(),
    acceptedVersion: z.string().min(1).optional(),
  })
  .refine(
    ({ state, acceptedAtMs, acceptedVersion }) =>
      [acceptedAtMs, acceptedVersion].every((field) => (field === undefined) === (state === 'needed')),
    'a record is present exactly when the state is not needed',
  )

/**
 * Strict, so a member unknown here makes the whole reply fail. Known ids, the full count and no
 * repeats together mean that no provider is missing. The pending list may be shorter or empty, but
 * not repeat one.
 */
const consentStatusViewSchema = z.strictObject({
  copyVersion: z.string().min(1),
  storage: z.enum(['ok', 'unreadable']),
  providers: z
    .array(providerStatusSchema)
    .refine(
      (rows) => rows.length === CONSENT_PROVIDER_IDS.length && hasNoRepeats(rows.map((row) => row.provider)),
      'providers must list every provider once',
    ),
  pending: z.array(providerId).refine(hasNoRepeats, 'pending must not repeat a provider'),
})

const consentAcceptOutputSchema = z.strictObject({ result: z.enum(['saved', 'stale']) })
const consentRevokeOutputSchema = z.strictObject({ revoked: z.literal(true), aborted: count })

/**
 * The send function is handed in, so a test can stand in for the bridge.
 */
export function createConsentClient(send: WindowBridge['invoke']): ConsentClient {
  return {
    async status(options = {}) {
      // The check stands in an async method, so an unfit input rejects the promise instead of
      // throwing at the caller, and nothing is sent.
      const input = checked(consentStatusInputSchema, options, 'invalid_input')
      return replyOf(() => send('consent.status', input), consentStatusViewSchema)
    },
    async accept(provider, copyVersion, epoch) {
      const input = checked(consentAcceptInputSchema, { provider, copyVersion, epoch }, 'invalid_input')
      const { result } = await replyOf(() => send('consent.accept', input), consentAcceptOutputSchema)
      return result
    },
    async revoke(provider) {
      const input = checked(consentRevokeInputSchema, { provider }, 'invalid_input')
      // Only the count is passed on; that `revoked` is true has been checked by the schema.
      const { aborted } = await replyOf(() => send('consent.revoke', input), consentRevokeOutputSchema)
      return { aborted }
    },
  }
}

export const windowConsentClient = createConsentClient(invoke)

/** Opens the address in the system's browser. */
export function openPolicyLink(url: string): Promise<void> {
  return invoke('shell.open', { url })
}

/**
 * Takes an unchecked payload. One known vendor in its list is enough, whatever else the list
 * holds; an empty list gives false.
 */
export function namesAProvider(payload: unknown): boolean {
  return isRecord(payload) && Array.isArray(payload['providers']) && payload['providers'].some(isSeatVendor)
}

/**
 * The request comes as a function so that it starts inside the try, where a synchronous throw is
 * caught as well.
 */
async function replyOf<Reply>(request: () => Promise<unknown>, schema: z.ZodType<Reply>): Promise<Reply> {
  try {
    // The await must stay here: a promise passed on unawaited would be checked in place of its
    // reply.
    return checked(schema, await request(), 'bad_reply')
  } catch (reason) {
    throw asClientError(reason)
  }
}

/**
 * Returns the parsed data, not the value given. What the schema found wrong is dropped; the caller
 * learns only the kind.
 */
function checked<Value>(schema: z.ZodType<Value>, value: unknown, kind: FailureKind): Value {
  const result = schema.safeParse(value)
  if (!result.success) throw new ConsentClientError(kind)
  return result.data
}

function asClientError(reason: unknown): ConsentClientError {
  // A "bad_reply" thrown by the check inside the try comes through here too and must keep its kind
  // rather than turn into "failed".
  if (reason instanceof ConsentClientError) return reason
  const code = ipcErrorCode(reason)
  if (code === CONSENT_NOT_SAVED) return new ConsentClientError('not_saved', code)
  if (code === CONSENT_REVOKE_NOT_SAVED) return new ConsentClientError('revoke_not_saved', code)
  // The code may be undefined, and then the message is just "failed".
  return new ConsentClientError('failed', code)
}

function hasNoRepeats(ids: readonly string[]): boolean {
  // A set keeps one of equal ids: two of the same give size 1 against length 2. An empty list
  // passes.
  return new Set(ids).size === ids.length
}
