/*
 * Checks how a nested error is reduced to one fixed word, and when a change of the machine's own
 * link replaces that word. `coded` builds errors that carry a code, optionally around a cause, and
 * the tests hand them to `networkErrorWord` together with a link change.
 */
import { expect, test } from 'vitest'
import { networkErrorWord } from './network-errors'

/**
 * The message holds an address with a key, so the exact comparisons below fail if any of an
 * error's text reaches the word.
 */
function coded(code: string, cause?: Error): Error {
  return Object.assign(new Error(`${code} https://vendor.example/?key=secret`, { cause }), { code })
}

test.each([
  [
    'a code below the client’s own error',
    new TypeError('fetch failed', { cause: coded('ENOTFOUND') }),
    'NAME_NOT_RESOLVED',
  ],
  [
    'several addresses of one host',
    new TypeError('fetch failed', {
      cause: new AggregateError([coded('ECONNREFUSED'), coded('ENETUNREACH')]),
    }),
    'CONNECTION_REFUSED',
  ],
  ['a certificate', coded('DEPTH_ZERO_SELF_SIGNED_CERT'), 'CERT_AUTHORITY_INVALID'],
  ['a family of codes', coded('ERR_SSL_WRONG_VERSION_NUMBER'), 'SSL_PROTOCOL_ERROR'],
  ['an unknown code over a known one', coded('UND_ERR', coded('EPIPE')), 'CONNECTION_RESET'],
  ['an unknown error', new Error('net::ERR_ODD https://vendor.example'), 'FAILED'],
  ['no error at all', undefined, 'FAILED'],
])('%s', (_, error, word) => {
  expect(networkErrorWord(error, 'none')).toBe(`net::ERR_${word}`)
})

test('the machine’s own link explains a broken connection, but not a refusal', () => {
  expect(networkErrorWord(coded('ECONNRESET'), 'lost')).toBe('net::ERR_INTERNET_DISCONNECTED')
  expect(networkErrorWord(coded('EAI_AGAIN'), 'changed')).toBe('net::ERR_NETWORK_CHANGED')
  expect(networkErrorWord(coded('ETIMEDOUT'), 'slept')).toBe('net::ERR_NETWORK_IO_SUSPENDED')
  expect(networkErrorWord(coded('CERT_HAS_EXPIRED'), 'changed')).toBe('net::ERR_CERT_DATE_INVALID')
})

// Without its depth bound `knownWord` would follow this cause until the stack overflows; with it
// the search ends empty and the fallback word remains.
test('an error that is its own cause ends', () => {
  const error = new Error('round')
  error.cause = error
  expect(networkErrorWord(error, 'none')).toBe('net::ERR_FAILED')
})
