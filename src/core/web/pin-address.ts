/** Chooses the one address that a request connects to, so that a second lookup cannot lead it elsewhere. */
import {
  type AddressRefusal,
  type AddressVerdict,
  classifyAddress,
  IPV4_BENCHMARK_RANGE,
} from './address-policy'
import { parseIpv4Literal } from './ipv4-literal'
import { ipv6Groups, ipv6Text } from './ipv6-literal'

type PinRefusal = AddressRefusal | 'dns_mixed' | 'proxy_fake_ip'

export type PinResult =
  | { readonly ok: true; readonly address: string; readonly family: 4 | 6 }
  | { readonly ok: false; readonly outcome: 'unreachable' | 'timeout'; readonly detail: string }
  | {
      readonly ok: false
      readonly outcome: 'blocked'
      readonly refusal: PinRefusal
      readonly detail: string
    }

/**
 * `addresses` are what the name resolved to, in the resolver's order; for a host that was written as an
 * address, with `literal`, that address alone. One address that is not public, or that lies in a network of this
 * machine, refuses the name as a whole.
 */
export function pinAddress(
  hostname: string,
  addresses: readonly string[],
  literal: boolean,
  isOwnNetwork: (address: string, family: 4 | 6) => boolean = () => false,
): PinResult {
  const verdicts = withoutTranslations(addresses).map((address): AddressVerdict => {
    const verdict = classifyAddress(address)
    if (!verdict.ok || !isOwnNetwork(verdict.canonical, verdict.family)) return verdict
    return { ok: false, refusal: 'ip_private', detail: `${verdict.canonical} network of this machine` }
  })
  const allowed = verdicts.filter((verdict) => verdict.ok)
  const refused = verdicts.find((verdict) => !verdict.ok)

  if (refused !== undefined) {
    if (allowed.length > 0) {
      return blocked('dns_mixed', `${hostname} also resolves to ${refused.detail}`)
    }
    // A proxy on this machine answers every name from that range.
    const fake = !literal && refused.detail.endsWith(` ${IPV4_BENCHMARK_RANGE}`)
    return blocked(fake ? 'proxy_fake_ip' : refused.refusal, `${hostname} -> ${refused.detail}`)
  }

  const chosen = allowed.find(({ family }) => family === 4) ?? allowed[0]
  return chosen === undefined
    ? { ok: false, outcome: 'unreachable', detail: 'dns: no address' }
    : { ok: true, address: chosen.canonical, family: chosen.family }
}

/**
 * On some networks, such as a phone's hotspot, the resolver adds to each IPv4 address of a name an IPv6 address that
 * holds it (64:ff9b::/96). That one says nothing new, so the IPv4 address alone is judged, and connected to.
 */
function withoutTranslations(addresses: readonly string[]): readonly string[] {
  const own = new Set(addresses.map(parseIpv4Literal))
  return addresses.filter((address) => {
    const groups = ipv6Groups(address)
    if (groups === null || !ipv6Text(groups).startsWith('64:ff9b:0:0:0:0:')) return true
    return !own.has(groups[6] * 65_536 + groups[7])
  })
}

function blocked(refusal: PinRefusal, detail: string): PinResult {
  return { ok: false, outcome: 'blocked', refusal, detail }
}
