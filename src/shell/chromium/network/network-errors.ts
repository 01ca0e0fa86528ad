/**
 * Names a failed request by one fixed word. The word is all that leaves this layer: the text of an error may
 * hold an address or a header.
 */

/** What happened to the machine's own connection since the request began. */
export type LinkChange = 'none' | 'lost' | 'changed' | 'slept'

const WORD_BY_CODE: ReadonlyMap<string, string> = new Map([
  ['ENOTFOUND', 'net::ERR_NAME_NOT_RESOLVED'],
  ['EAI_AGAIN', 'net::ERR_NAME_NOT_RESOLVED'],
  ['ECONNREFUSED', 'net::ERR_CONNECTION_REFUSED'],
  ['ECONNRESET', 'net::ERR_CONNECTION_RESET'],
  ['EPIPE', 'net::ERR_CONNECTION_RESET'],
  ['ECONNABORTED', 'net::ERR_CONNECTION_ABORTED'],
  ['UND_ERR_SOCKET', 'net::ERR_CONNECTION_CLOSED'],
  ['ETIMEDOUT', 'net::ERR_CONNECTION_TIMED_OUT'],
  ['UND_ERR_CONNECT_TIMEOUT', 'net::ERR_CONNECTION_TIMED_OUT'],
  ['EHOSTUNREACH', 'net::ERR_ADDRESS_UNREACHABLE'],
  ['ENETUNREACH', 'net::ERR_ADDRESS_UNREACHABLE'],
  ['ENETDOWN', 'net::ERR_INTERNET_DISCONNECTED'],
  ['CERT_HAS_EXPIRED', 'net::ERR_CERT_DATE_INVALID'],
  ['CERT_NOT_YET_VALID', 'net::ERR_CERT_DATE_INVALID'],
  ['CERT_REVOKED', 'net::ERR_CERT_REVOKED'],
  ['CERT_UNTRUSTED', 'net::ERR_CERT_AUTHORITY_INVALID'],
  ['DEPTH_ZERO_SELF_SIGNED_CERT', 'net::ERR_CERT_AUTHORITY_INVALID'],
  ['SELF_SIGNED_CERT_IN_CHAIN', 'net::ERR_CERT_AUTHORITY_INVALID'],
  ['UNABLE_TO_GET_ISSUER_CERT', 'net::ERR_CERT_AUTHORITY_INVALID'],
  ['UNABLE_TO_GET_ISSUER_CERT_LOCALLY', 'net::ERR_CERT_AUTHORITY_INVALID'],
  ['UNABLE_TO_VERIFY_LEAF_SIGNATURE', 'net::ERR_CERT_AUTHORITY_INVALID'],
  ['ERR_TLS_CERT_ALTNAME_INVALID', 'net::ERR_CERT_COMMON_NAME_INVALID'],
  ['EPROTO', 'net::ERR_SSL_PROTOCOL_ERROR'],
  ['UND_ERR_PRX_TLS', 'net::ERR_PROXY_CERTIFICATE_INVALID'],
  ['UND_ERR_PRX_CONN', 'net::ERR_PROXY_CONNECTION_FAILED'],
  ['UND_ERR_ABORTED', 'net::ERR_TUNNEL_CONNECTION_FAILED'],
  ['UND_ERR_HEADERS_OVERFLOW', 'net::ERR_RESPONSE_HEADERS_TOO_BIG'],
  ['UND_ERR_RES_CONTENT_LENGTH_MISMATCH', 'net::ERR_CONTENT_LENGTH_MISMATCH'],
])

const WORD_BY_CODE_PREFIX: readonly (readonly [string, string])[] = [
  ['ERR_SSL_', 'net::ERR_SSL_PROTOCOL_ERROR'],
  ['HPE_', 'net::ERR_INVALID_HTTP_RESPONSE'],
  ['Z_', 'net::ERR_CONTENT_DECODING_FAILED'],
]

/** What a broken link of the machine itself looks like from inside a connection. */
const LINK_SYMPTOMS: ReadonlySet<string> = new Set([
  'net::ERR_NAME_NOT_RESOLVED',
  'net::ERR_CONNECTION_RESET',
  'net::ERR_CONNECTION_ABORTED',
  'net::ERR_CONNECTION_CLOSED',
  'net::ERR_CONNECTION_TIMED_OUT',
  'net::ERR_ADDRESS_UNREACHABLE',
])

const WORD_BY_LINK_CHANGE = {
  lost: 'net::ERR_INTERNET_DISCONNECTED',
  changed: 'net::ERR_NETWORK_CHANGED',
  slept: 'net::ERR_NETWORK_IO_SUSPENDED',
} as const

export function networkErrorWord(error: unknown, link: LinkChange): string {
  const word = knownWord(error) ?? 'net::ERR_FAILED'
  return link !== 'none' && LINK_SYMPTOMS.has(word) ? WORD_BY_LINK_CHANGE[link] : word
}

/** The word of the first known code among the error, its causes and, for several tried addresses, their errors. */
function knownWord(error: unknown, depth = 0): string | undefined {
  // The client nests two or three levels; the bound is for an error that is its own cause.
  if (!(error instanceof Error) || depth > 8) return undefined
  const inner = error instanceof AggregateError ? error.errors : []
  return (
    ('code' in error && typeof error.code === 'string' ? wordOfCode(error.code) : undefined) ??
    [error.cause, ...inner].reduce<string | undefined>(
      (found, each) => found ?? knownWord(each, depth + 1),
      undefined,
    )
  )
}

function wordOfCode(code: string): string | undefined {
  return WORD_BY_CODE.get(code) ?? WORD_BY_CODE_PREFIX.find(([prefix]) => code.startsWith(prefix))?.[1]
}
