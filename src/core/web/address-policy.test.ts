/*
 * Pins the verdicts on address literals and host names with tables of inputs. Refusals are
 * compared whole, detail text included, so a new wording or a changed order of range checks shows
 * up here. Accepted addresses are compared by family and canonical text, and the IPv4 parser is
 * also called directly for forms it must reject.
 */
import { expect, test } from 'vitest'
import { classifyAddress, hostnameRefusal } from './address-policy'
import { parseIpv4Literal } from './ipv4-literal'

// A detail is the canonical address followed by the range that matched. In 127.1 the last part
// fills the three remaining bytes, which gives 127.0.0.1.
test.each([
  ['127.1', 'ip_loopback', '127.0.0.1 127.0.0.0/8'],
  ['0x7f.0.0.1', 'ip_loopback', '127.0.0.1 127.0.0.0/8'],
  ['0177.0.0.1.', 'ip_loopback', '127.0.0.1 127.0.0.0/8'],
  ['2130706433', 'ip_loopback', '127.0.0.1 127.0.0.0/8'],
  ['255.255.255.255', 'ip_reserved', '255.255.255.255 240.0.0.0/4'],
  ['172.31.255.255', 'ip_private', '172.31.255.255 172.16.0.0/12'],
  ['100.127.255.255', 'ip_cgnat', '100.127.255.255 100.64.0.0/10'],
  ['fe80::1%en0', 'ip_link_local', 'scoped address (zone id)'],
  ['[::1]', 'ip_loopback', '0:0:0:0:0:0:0:1 ::1'],
  ['::', 'ip_unspecified', '0:0:0:0:0:0:0:0 ::'],
  ['::8.8.8.8', 'ip_transition', '0:0:0:0:0:0:808:808 ipv4-compatible 8.8.8.8'],
  ['::ffff:8.8.8.8', 'ip_transition', '0:0:0:0:0:ffff:808:808 ipv4-mapped 8.8.8.8'],
  ['2002:0a00:0001::', 'ip_transition', '2002:a00:1:0:0:0:0:0 6to4 10.0.0.1'],
  ['2001:db8::1', 'ip_documentation', '2001:db8:0:0:0:0:0:1 2001:db8::/32'],
  ['2001:20::1', 'ip_reserved', '2001:20:0:0:0:0:0:1 orchid 2001:10::/28'],
  ['fd00::1', 'ip_private', 'fd00:0:0:0:0:0:0:1 unique-local fc00::/7'],
  ['4000::1', 'ip_reserved', '4000:0:0:0:0:0:0:1 outside global unicast 2000::/3'],
  ['1::2::3', 'url_invalid', 'not an ip address'],
  ['1:2:3:4:5:6:7:8:9', 'url_invalid', 'not an ip address'],
  ['1.2.3.4::', 'url_invalid', 'not an ip address'],
  ['::ffff:010.0.0.1', 'url_invalid', 'not an ip address'],
  ['example.com', 'url_invalid', 'not an ip address'],
])('%s is refused as %s', (address, refusal, detail) => {
  expect(classifyAddress(address)).toEqual({ ok: false, refusal, detail })
})

test.each([
  ['8.8.8.8', 4, '8.8.8.8'],
  ['172.32.0.1', 4, '172.32.0.1'],
  ['[2A00:1::1]', 6, '2a00:1:0:0:0:0:0:1'],
])('%s may be reached', (address, family, canonical) => {
  expect(classifyAddress(address)).toEqual({ ok: true, family, canonical })
})

// In a two-part form the last part has 24 bits, so 16777216, which is 2 to the 24th, is one too
// many. The leading zero of 08 means octal, where 8 is no digit.
test.each(['256.1.1.1', '1.2.3.256', '1.16777216', '1..2', '1.2.3.4.5', '08.1.1.1', '', '0xg'])(
  '%j is no literal',
  (text) => {
    expect(parseIpv4Literal(text)).toBeNull()
  },
)

// Null means that the name may be looked up. A bare "intranet" also lacks a dot, but the suffix
// list is consulted first and decides the reason.
test.each([
  ['example.com.', null],
  ['LOCALHOST', 'hostname_local'],
  ['nas.home.arpa', 'hostname_local'],
  ['intranet', 'hostname_local'],
  ['server', 'hostname_single_label'],
  ['my_host.example.com', 'url_invalid'],
  ['a..b', 'url_invalid'],
])('the host name %s: %s', (hostname, refusal) => {
  expect(hostnameRefusal(hostname)).toBe(refusal)
})
