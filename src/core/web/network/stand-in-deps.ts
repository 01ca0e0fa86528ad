/**
 * For tests: a web that is one server on this machine. Only the lookup and the connection are replaced, so every
 * check above them runs as for the real web.
 */
import type { FetchDeps } from './fetch-deps'
import { pinnedConnector, systemFetchDeps } from './system-deps'

/** What every name resolves to. Nothing is ever sent there. */
const PUBLIC_ADDRESS = '93.184.215.14'

/** "https://HOST/a" is asked for as "ORIGIN/HOST/a". `origin` is an http address on loopback. */
export function standInFetchDeps(origin: string): FetchDeps {
  const { hostname, port } = new URL(origin)
  const server =
    hostname === '[::1]'
      ? ({ address: '::1', family: 6 } as const)
      : ({ address: '127.0.0.1', family: 4 } as const)
  return {
    ...systemFetchDeps,
    hasNetwork: () => true,
    resolve: async () => [{ address: PUBLIC_ADDRESS, family: 4 }],
    async connect(request) {
      const path = `/${request.target.hostname}${request.target.path}`
      const response = await pinnedConnector({
        ...request,
        ...server,
        target: {
          href: origin + path,
          protocol: 'http:',
          hostname: server.address,
          port: Number(port || 80),
          path,
        },
      })
      return { ...response, remoteAddress: request.address }
    },
  }
}
