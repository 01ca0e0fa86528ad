/** Ports for programs that listen a while after they were told where. */
import { randomInt } from 'node:crypto'
import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { createServer } from 'node:net'

/** Below those that the system hands out by itself, to servers that ask for any and to connections. */
const PORTS = [20_000, 32_768] as const
const TRIES = 100

/** A loopback port that nobody listens on, and that no other test is given while this process lives. */
export async function freePort(): Promise<number> {
  for (let tries = 0; tries < TRIES; tries += 1) {
    const port = randomInt(...PORTS)
    if ((await claim(port)) && (await canListen(port))) return port
  }
  throw new Error('No loopback port is free')
}

/** The claim is the UDP port of the same number, which is in no listener's way and ends with the process. */
async function claim(port: number): Promise<boolean> {
  const socket = createSocket('udp4').bind(port, '127.0.0.1').unref()
  try {
    await once(socket, 'listening')
    return true
  } catch {
    socket.close()
    return false
  }
}

async function canListen(port: number): Promise<boolean> {
  const server = createServer().listen(port, '127.0.0.1')
  try {
    await once(server, 'listening')
  } catch {
    return false
  }
  await once(server.close(), 'close')
  return true
}
