/** What the network interfaces tell about the machine's connection, without sending anything. */
import { networkInterfaces } from 'node:os'
import { reachableAddresses } from '../../../shared/basics/reachable-addresses'

export function networkAddresses(): readonly string[] {
  return reachableAddresses(networkInterfaces())
}

export function isOnline(): boolean {
  return networkAddresses().length > 0
}
