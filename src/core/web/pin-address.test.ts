/*
 * Checks how the addresses of a name become one pinned address or one refusal. The cases without
 * `isOwnNetwork` rely on its default, which claims no address, so classification and the dropping
 * of NAT64 twins alone decide.
 */
import { expect, test } from 'vitest'
import { pinAddress } from './pin-address'

test.each([
  ['the first IPv4 answer', ['2a00:1::1', '8.8.8.8', '9.9.9.9'], { address: '8.8.8.8', family: 4 }],
  ['the first answer of only IPv6', ['2a00:1::1', '2a00:1::2'], { address: '2a00:1:0:0:0:0:0:1', family: 6 }],
  [
    'the IPv4 answer that the network also gives as a NAT64 address',
    ['64:ff9b::808:808', '64:ff9b::9.9.9.9', '8.8.8.8', '9.9.9.9'],
    { address: '8.8.8.8', family: 4 },
  ],
])('a public name is pinned to %s', (_what, addresses, pinned) => {
  expect(pinAddress('example.com', addresses, false)).toEqual({ ok: true, ...pinned })
})

test('a name without an address is unreachable, which is no refusal', () => {
  expect(pinAddress('example.com', [], false)).toEqual({
    ok: false,
    outcome: 'unreachable',
    detail: 'dns: no address',
  })
})

// The first refused address supplies the detail. The benchmark range counts as a proxy's only for
// a looked-up name, hence the different refusal in the last row.
test.each([
  ['a.com', ['8.8.8.8', '10.0.0.1'], 'dns_mixed', 'a.com also resolves to 10.0.0.1 10.0.0.0/8'],
  ['a.com', ['10.0.0.1', '127.0.0.1'], 'ip_private', 'a.com -> 10.0.0.1 10.0.0.0/8'],
  ['a.com', ['198.18.0.7', '198.19.0.7'], 'proxy_fake_ip', 'a.com -> 198.18.0.7 198.18.0.0/15'],
  ['a.com', ['2001:2::1'], 'ip_benchmark', 'a.com -> 2001:2:0:0:0:0:0:1 2001:2::/48'],
  ['a.com', ['64:ff9b::a00:1', '10.0.0.1'], 'ip_private', 'a.com -> 10.0.0.1 10.0.0.0/8'],
  ['198.18.0.1', ['198.18.0.1'], 'ip_benchmark', '198.18.0.1 -> 198.18.0.1 198.18.0.0/15'],
])('%s at %j is blocked: %s', (hostname, addresses, refusal, detail) => {
  const literal = hostname === addresses[0]
  expect(pinAddress(hostname, addresses, literal)).toEqual({ ok: false, outcome: 'blocked', refusal, detail })
})

test.each([
  ['only NAT64 addresses', ['64:ff9b::808:808'], 'ip_transition'],
  ['one that holds a private address', ['8.8.8.8', '64:ff9b::a00:1'], 'dns_mixed'],
  ['one that holds an address of another name', ['8.8.8.8', '64:ff9b::909:909'], 'dns_mixed'],
  ['one under the prefix of a local network', ['8.8.8.8', '64:ff9b:1::808:808'], 'dns_mixed'],
  ['its own beside a private address', ['8.8.8.8', '64:ff9b::808:808', '10.0.0.1'], 'dns_mixed'],
])('a name with %s is blocked', (_what, addresses, refusal) => {
  expect(pinAddress('a.com', addresses, false)).toMatchObject({ ok: false, refusal })
})
