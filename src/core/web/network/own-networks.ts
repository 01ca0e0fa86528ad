/** Tells the addresses that lead back to this machine or its neighbours although they are public ones. */
import { BlockList } from 'node:net'
import type { networkInterfaces } from 'node:os'

/** One link has all of such a network, even where the machine knows only its own address in it. */
const IPV6_LINK_BITS = 64

/** `links` are as the system lists them. */
export function inOwnNetwork(
  links: ReturnType<typeof networkInterfaces>,
  address: string,
  family: 4 | 6,
): boolean {
  const networks = new BlockList()
  const type = family === 4 ? 'ipv4' : 'ipv6'
  for (const link of Object.values(links).flatMap((addresses) => addresses ?? [])) {
    const bits = Number(link.cidr?.split('/')[1])
    // An IPv4 address would also be found in the IPv6 networks that begin with zeros.
    if (link.family.toLowerCase() !== type || Number.isNaN(bits)) continue
    networks.addSubnet(link.address, family === 4 ? bits : Math.min(bits, IPV6_LINK_BITS), type)
  }
  return networks.check(address, type)
}
