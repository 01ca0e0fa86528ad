/** What the network interfaces tell about the machine's connection, without sending anything. */
import { networkInterfaces } from 'node:os'

/**
 * The addresses under which other machines can reach this one or it can reach them. Loopback and link-local
 * addresses are left out: an interface without a network has those too.
 */
export function networkAddresses(): readonly string[] {
  return Object.values(networkInterfaces())
    .flatMap((addresses) => addresses ?? [])
    .filter(({ internal, address }) => !internal && !isLinkLocal(address))
    .map(({ address }) => address)
}

/** fe80::/10 and 169.254.0.0/16. */
function isLinkLocal(address: string): boolean {
  return /^(fe[89ab][0-9a-f]:|169\.254\.)/i.test(address)
}

export function isOnline(): boolean {
  return networkAddresses().length > 0
}
