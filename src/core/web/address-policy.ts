/**
 * Which addresses the program may reach for web content: public unicast ones only. Literals are read in every
 * form that a URL parser or a resolver accepts, so that no disguise reaches the machine or its network.
 */
import { ipv4Text, parseIpv4Literal } from './ipv4-literal'
import { type Ipv6Groups, ipv6Groups, ipv6Text } from './ipv6-literal'

export type AddressRefusal =
  | 'ip_unspecified'
  | 'ip_private'
  | 'ip_cgnat'
  | 'ip_loopback'
  | 'ip_link_local'
  | 'ip_reserved'
  | 'ip_documentation'
  | 'ip_benchmark'
  | 'ip_multicast'
  | 'ip_transition'
  | 'url_invalid'

type HostnameRefusal = 'url_invalid' | 'hostname_local' | 'hostname_single_label'

export type AddressVerdict =
  | { readonly ok: true; readonly family: 4 | 6; readonly canonical: string }
  | { readonly ok: false; readonly refusal: AddressRefusal; readonly detail: string }

/** Names, and endings of names, that are never looked up. */
export const LOCAL_SUFFIXES: readonly string[] = Object.freeze([
  'localhost',
  'local',
  'internal',
  'intranet',
  'corp',
  'home',
  'lan',
  'private',
  'localdomain',
  'home.arpa',
  'arpa',
  'test',
  'invalid',
  'example',
])

/** Why a host name may not be looked up; null when it may. */
export function hostnameRefusal(hostname: string): HostnameRefusal | null {
  // One final dot marks a fully qualified name and is dropped, so "localhost." is caught like
  // "localhost". A second one would stay and fail the pattern below as an empty label.
  const name = hostname.toLowerCase().replace(/\.$/, '')
  if (!/^[a-z0-9-]+(?:\.[a-z0-9-]+)*$/.test(name)) return 'url_invalid'
  // The dot before the suffix keeps the match on whole labels: nas.local is refused, while
  // mylocal.com is not.
  if (LOCAL_SUFFIXES.some((suffix) => name === suffix || name.endsWith(`.${suffix}`))) return 'hostname_local'
  return name.includes('.') ? null : 'hostname_single_label'
}

/** The verdict on an address in any of its written forms, with or without brackets. */
export function classifyAddress(address: string): AddressVerdict {
  const text = address.trim()
  // Decided before any parsing, so whatever contains a percent sign gets this refusal, even if the
  // rest is no address.
  if (text.includes('%')) return refused('ip_link_local', 'scoped address (zone id)')
  const groups = ipv6Groups(text)
  if (groups !== null) return classifyIpv6(groups)
  // Brackets are stripped here for the IPv4 reader alone; the IPv6 reader above was given the text
  // with them.
  const value = parseIpv4Literal(text.replace(/^\[|\]$/g, ''))
  return value === null ? refused('url_invalid', 'not an ip address') : classifyIpv4(value)
}

function refused(refusal: AddressRefusal, detail: string): AddressVerdict {
  return { ok: false, refusal, detail }
}

/** Local proxies answer names with addresses from here. */
export const IPV4_BENCHMARK_RANGE = '198.18.0.0/15'

/**
 * No two ranges overlap, so the order of rows does not affect the verdict. An address in none of
 * them is accepted, which makes a missing row an open range.
 */
const IPV4_RANGES: readonly (readonly [range: string, refusal: AddressRefusal])[] = [
  ['0.0.0.0/8', 'ip_unspecified'],
  ['10.0.0.0/8', 'ip_private'],
  ['100.64.0.0/10', 'ip_cgnat'],
  ['127.0.0.0/8', 'ip_loopback'],
  ['169.254.0.0/16', 'ip_link_local'],
  ['172.16.0.0/12', 'ip_private'],
  ['192.0.0.0/24', 'ip_reserved'],
  ['192.0.2.0/24', 'ip_documentation'],
  ['192.88.99.0/24', 'ip_reserved'],
  ['192.168.0.0/16', 'ip_private'],
  [IPV4_BENCHMARK_RANGE, 'ip_benchmark'],
  ['198.51.100.0/24', 'ip_documentation'],
  ['203.0.113.0/24', 'ip_documentation'],
  ['224.0.0.0/4', 'ip_multicast'],
  ['240.0.0.0/4', 'ip_reserved'],
]

export function classifyIpv4(value: number): AddressVerdict {
  const canonical = ipv4Text(value)
  const row = IPV4_RANGES.find(([range]) => inIpv4Range(value, range))
  return row === undefined ? { ok: true, family: 4, canonical } : refused(row[1], `${canonical} ${row[0]}`)
}

function inIpv4Range(value: number, range: string): boolean {
  const [start = '', bits = ''] = range.split('/')
  const size = 2 ** (32 - Number(bits))
  return Math.floor(value / size) === Math.floor((parseIpv4Literal(start) ?? 0) / size)
}

export function classifyIpv6(groups: Ipv6Groups): AddressVerdict {
  const canonical = ipv6Text(groups)
  const range = specialIpv6Range(groups)
  return range === null
    ? { ok: true, family: 6, canonical }
    : refused(range.refusal, `${canonical} ${range.text}`)
}

/** The first special-purpose range that holds the address; null for a global unicast address. */
function specialIpv6Range(groups: Ipv6Groups): { refusal: AddressRefusal; text: string } | null {
  const [g0, g1, g2, g3, g4, g5, g6, g7] = groups
  const within = (refusal: AddressRefusal, text: string) => ({ refusal, text })
  // Joins two 16-bit groups into an IPv4 number. In 2002:a00:1:: the groups 0xa00 and 1 give
  // 10.0.0.1. The result only informs the detail: a public embedded address is refused as well.
  const embedded = (high: number, low: number) => ipv4Text(high * 65_536 + low)

  // Groups are not negative, so a sum of zero means that each of them is zero.
  if (g0 + g1 + g2 + g3 + g4 === 0) {
    // The unspecified and loopback addresses also have g5 at zero, so they must be tested before
    // the IPv4-compatible case or they would be reported as that.
    if (g5 + g6 + g7 === 0) return within('ip_unspecified', '::')
    if (g5 + g6 === 0 && g7 === 1) return within('ip_loopback', '::1')
    if (g5 === 0) return within('ip_transition', `ipv4-compatible ${embedded(g6, g7)}`)
    if (g5 === 0xffff) return within('ip_transition', `ipv4-mapped ${embedded(g6, g7)}`)
  }
  if (g0 === 0x64 && g1 === 0xff9b) return within('ip_transition', 'nat64 64:ff9b::/32')
  if (g0 === 0x2002) return within('ip_transition', `6to4 ${embedded(g1, g2)}`)
  // Other addresses under 2001 fall through to the last line and are accepted there as global
  // unicast.
  if (g0 === 0x2001) {
    if (g1 === 0) return within('ip_transition', 'teredo 2001::/32')
    if (g1 === 2 && g2 === 0) return within('ip_benchmark', '2001:2::/48')
    if (g1 === 0xdb8) return within('ip_documentation', '2001:db8::/32')
    // Covers two adjacent blocks, g1 from 0x10 to 0x1f and from 0x20 to 0x2f, under one detail
    // text.
    if (g1 >= 0x10 && g1 <= 0x2f) return within('ip_reserved', 'orchid 2001:10::/28')
  }
  if ((g0 & 0xfff0) === 0x3ff0) return within('ip_documentation', '3fff::/20')
  if (g0 === 0x100 && g1 + g2 + g3 === 0) return within('ip_reserved', 'discard 100::/64')
  // A /7 leaves the lowest bit of the first byte free, so both fc00 and fd00 match.
  if ((g0 & 0xfe00) === 0xfc00) return within('ip_private', 'unique-local fc00::/7')
  if ((g0 & 0xffc0) === 0xfe80) return within('ip_link_local', 'fe80::/10')
  if ((g0 & 0xffc0) === 0xfec0) return within('ip_private', 'site-local fec0::/10')
  if ((g0 & 0xff00) === 0xff00) return within('ip_multicast', 'ff00::/8')
  // The mask keeps the top three bits: 0x2a00 becomes 0x2000 and passes, 0x4000 stays 0x4000 and
  // is refused. This line is the fallback, so special ranges inside 2000::/3 have to be caught
  // above it.
  return (g0 & 0xe000) === 0x2000 ? null : within('ip_reserved', 'outside global unicast 2000::/3')
}
