/** One request for a vendor's list of models, from the key to the new models. */
import { parseJson } from '../../../shared/basics/parse-json'
import type { SeatVendor } from '../../../shared/seats/vendors'
import type { After } from '../../tasks/after'
import { VENDOR_APIS } from '../../vendors/vendor-apis'
import { loadVendorCatalogue } from '../../vendors/vendor-catalogue'
import { isAbort } from '../call/abort'
import { SeatFailure } from '../seat-failure'
import { decoded } from '../stream/reply-body'
import { ANTHROPIC_VERSION } from '../transport/direct-transport'
import { createLeakGuard } from '../transport/leak-guard'
import { SeatBridgeError } from '../transport/seat-transport'
import type { VendorFetch } from '../transport/vendor-network'
import { builtInIds } from './eligible-models'
import { discoverNewModels, type NewModel } from './new-models'

const DISCOVERY_TIMEOUT_MS = 15_000
/** In characters of the reply's text. */
const DISCOVERY_BODY_LIMIT = 1_048_576

type ListOutcome =
  | { readonly ok: true; readonly models: readonly NewModel[] }
  /** "consent": the user withdrew it while the request ran. */
  | { readonly ok: false; readonly error: 'timeout' | 'network' | 'malformed' | 'consent' }
  | { readonly ok: false; readonly error: 'http'; readonly status: number }

/** Throws for a vendor that is not in the catalogue, or not asked for models. */
export function discoveryRequest(
  vendor: SeatVendor,
  key: string,
): { readonly address: string; readonly headers: Readonly<Record<string, string>> } {
  const row = loadVendorCatalogue().find((each) => each.id === vendor)
  if (row === undefined) throw new Error(`model discovery: vendor ${vendor} is not in the vendor catalogue`)
  const { modelList } = VENDOR_APIS[vendor]
  if (modelList === null) throw new Error(`model discovery: vendor ${vendor} has no list of models`)
  return {
    address: new URL(modelList.path, row.base).href,
    headers: {
      ...(modelList.form === 'anthropic'
        ? { 'x-api-key': key, 'anthropic-version': ANTHROPIC_VERSION }
        : { authorization: `Bearer ${key}` }),
      accept: 'application/json',
    },
  }
}

/** `fetch` must hold the vendor's consent while the reply is read. */
export async function requestNewModels(
  vendor: SeatVendor,
  key: string,
  { fetch, after }: { readonly fetch: VendorFetch; readonly after: After },
): Promise<ListOutcome> {
  const { address, headers } = discoveryRequest(vendor, key)
  const deadline = new AbortController()
  const { signal } = deadline
  const cancelDeadline = after(DISCOVERY_TIMEOUT_MS, () => deadline.abort())
  try {
    const { status, body } = await fetch(address, { method: 'GET', headers, signal })
    if (status !== 200) {
      // Nobody reads it, and its failure changes nothing.
      body?.cancel().catch(() => {})
      return { ok: false, error: 'http', status }
    }
    const models = discoverNewModels(vendor, await limitedJson(decoded(body, signal)), builtInIds(vendor))
    return models === null ? { ok: false, error: 'malformed' } : { ok: true, models: withoutKey(models, key) }
  } catch (error) {
    return { ok: false, error: failureWord(error, signal) }
  } finally {
    cancelDeadline()
  }
}

function failureWord(error: unknown, signal: AbortSignal): 'timeout' | 'network' | 'malformed' | 'consent' {
  if (error instanceof SeatFailure) return 'consent'
  if (signal.aborted || isAbort(error)) return 'timeout'
  // The only one of these errors that reading a reply throws: it is not UTF-8.
  return error instanceof SeatBridgeError ? 'malformed' : 'network'
}

/** The value of the text; undefined when it is too long or no JSON. */
async function limitedJson(pieces: AsyncIterable<string>): Promise<unknown> {
  let text = ''
  for await (const piece of pieces) {
    text += piece
    if (text.length > DISCOVERY_BODY_LIMIT) return undefined
  }
  return parseJson(text)
}

/** A vendor may echo the key. A model with the key in its id is dropped, one with the key in its name loses that. */
function withoutKey(models: readonly NewModel[], key: string): readonly NewModel[] {
  const guard = createLeakGuard(key)
  const holdsKey = (text: string): boolean => guard.scrub(text) !== text
  return models
    .filter(({ id }) => !holdsKey(id))
    .map(({ id, name }) => ({ id, name: holdsKey(name) ? id : name }))
}
