/**
 * Stand-ins for the sites of the web: one real HTTP server on loopback that answers for every host. Whatever is
 * not served answers 404, so a site without a robots file allows everything.
 *
 *     const sites = await startSites()
 *     sites.serve('https://news.example.com/rent', articlePage({ title: 'Rent', paragraphs: ['…'] }))
 *     await application.start(sites.env)
 */
import { createServer, type OutgoingHttpHeaders, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { crc32, deflateSync } from 'node:zlib'
import type { FetchDeps } from '../../../src/core/web/network/fetch-deps'
import { standInFetchDeps } from '../../../src/core/web/network/stand-in-deps'

/** Status 200 and the type of an HTML page unless it says otherwise. A header set to undefined is not sent. */
type PlainSiteReply = {
  readonly status?: number
  readonly headers?: OutgoingHttpHeaders
  readonly body?: string | Buffer
}

export type SiteReply = PlainSiteReply | ((response: ServerResponse) => void)

export type StandInSites = {
  /** Leads an application here. */
  readonly env: { readonly KESTRANE_E2E_WEB_ORIGIN: string }
  /** Leads a service in the test's own process here. */
  readonly deps: FetchDeps
  /** What was asked for, in order, as "https://HOST/path" whatever the scheme was. */
  readonly requests: readonly string[]
  /** The languages that requests asked for, each once. */
  readonly languages: Set<string | undefined>
  /** The replies answer one request each, and the last one all further requests. */
  serve(address: string, ...replies: readonly SiteReply[]): void
  close(): Promise<void>
}

export async function startSites(): Promise<StandInSites> {
  const requests: string[] = []
  const languages = new Set<string | undefined>()
  const served = new Map<string, SiteReply[]>()

  const server = createServer(({ url = '', headers: asked }, response) => {
    requests.push(`https:/${url}`)
    languages.add(asked['accept-language'])
    const replies = served.get(url) ?? []
    const reply = (replies.length > 1 ? replies.shift() : replies[0]) ?? { status: 404 }
    if (typeof reply === 'function') return reply(response)
    const headers = Object.entries({ 'content-type': 'text/html; charset=utf-8', ...reply.headers })
    for (const [name, value] of headers) if (value !== undefined) response.setHeader(name, value)
    response.statusCode = reply.status ?? 200
    response.end(reply.body)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  return {
    env: { KESTRANE_E2E_WEB_ORIGIN: origin },
    deps: standInFetchDeps(origin),
    requests,
    languages,
    serve(address, ...replies) {
      const { hostname, pathname, search } = new URL(address)
      served.set(`/${hostname}${pathname}${search}`, [...replies])
    },
    async close() {
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}

export type Article = {
  readonly title: string
  /** Plain text, of 80 characters or more in all. */
  readonly paragraphs: readonly string[]
  /** What the page calls its site. */
  readonly siteName?: string
  /** The address of the page's share picture. */
  readonly picture?: string
}

/** A page whose readable text is its paragraphs, with the usual things around them. */
export function articlePage({ title, siteName, paragraphs, picture }: Article): PlainSiteReply {
  const escaped = (text: string) => text.replace(/[&<"]/g, (mark) => `&#${mark.charCodeAt(0)};`)
  const properties = Object.entries({ 'og:image': picture, 'og:site_name': siteName })
    .map(([name, value]) =>
      value === undefined ? '' : `<meta property="${name}" content="${escaped(value)}">`,
    )
    .join('')
  const article = paragraphs.map((paragraph) => `<p>${escaped(paragraph)}</p>`).join('')
  return {
    body: `<!doctype html><html><head><title>${escaped(title)}</title>${properties}</head>
      <body><nav>Home | About</nav><article>${article}</article><footer>All rights reserved</footer></body></html>`,
  }
}

export function redirectTo(location: string, status = 302): PlainSiteReply {
  return { status, headers: { location } }
}

/** A real picture of one grey; another shade gives other bytes. With one bit for a pixel, a huge one stays small. */
export function pngPicture(
  width: number,
  height: number,
  shade = 128,
  bits: 1 | 8 = 8,
): PlainSiteReply & { readonly body: Buffer } {
  const number = (value: number) => Buffer.from(value.toString(16).padStart(8, '0'), 'hex')
  const chunk = (kind: string, ...data: Buffer[]) => {
    const content = Buffer.concat([Buffer.from(kind), ...data])
    return [number(content.length - kind.length), content, number(crc32(content))]
  }
  const row = Buffer.alloc(1 + Math.ceil((width * bits) / 8), shade).fill(0, 0, 1)
  const body = Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    ...chunk('IHDR', number(width), number(height), Buffer.from([bits, 0, 0, 0, 0])),
    ...chunk('IDAT', deflateSync(Buffer.alloc(row.length * height, row))),
    ...chunk('IEND'),
  ])
  return { headers: { 'content-type': 'image/png' }, body }
}
