/**
 * Every request that the browser makes for a page waits here until the application has decided on it. The line
 * to the browser itself sees them all, also those of frames that run in a process of their own.
 */
import { fileURLToPath } from 'node:url'
import type { PageRequest, ShellFrame, ShellPageEvents } from '../../shell'
import type { Header, PausedRequest, Session } from '../browser/protocol'
import { preventable } from '../events'

/** What a page's document may do is the engine's to enforce: no new windows, no dialogs of the browser, no downloads. */
const DOCUMENT_POLICY: Header = {
  name: 'Content-Security-Policy',
  value: 'sandbox allow-scripts allow-same-origin allow-forms',
}

/** Pages of the browser itself, the developer tools for one. */
const BROWSER_SCHEMES: ReadonlySet<string> = new Set(['devtools:', 'chrome:', 'chrome-extension:'])

type RequestPorts = {
  readonly pageId: number
  readonly mainFrame: ShellFrame
  findFrame(browserId: string | undefined): Promise<ShellFrame | null>
  /**
   * Whether the shell's scripts come with every document from now on. A document gets those that the browser has
   * confirmed when it hands the document over, so each one is held back until this settles.
   */
  readonly scriptsInstalled: Promise<boolean>
  /** Whether this process asked for the load that the main frame's document request belongs to. */
  isAskedLoad(): boolean
  /** The address that this process had the window load; null before the first. */
  pageAddress(): string | null
  raise<Name extends 'will-navigate' | 'will-redirect'>(name: Name, ...details: ShellPageEvents[Name]): void
  decide(request: PageRequest): 'allow' | 'cancel'
}

/**
 * Whether a page may load the address: from its own folder, or from its own server, or what it has made itself. A
 * content policy cannot say this, since its 'self' matches every file of the machine.
 */
function belongsToPage(address: string, pageAddress: string | null): boolean {
  const url = new URL(address)
  if (url.protocol === 'data:' || url.protocol === 'blob:') return true
  if (pageAddress === null) return false
  const page = new URL(pageAddress)
  if (page.protocol !== 'file:') return url.origin === page.origin
  try {
    return fileURLToPath(url).startsWith(fileURLToPath(new URL('.', page)))
  } catch {
    // No file of this machine, or a path with a disguised slash.
    return false
  }
}

export function watchRequests(browser: Session, ports: RequestPorts): void {
  const decide = async ({ request, frameId, ...paused }: PausedRequest): Promise<'allow' | 'cancel'> => {
    const { url } = request
    if (BROWSER_SCHEMES.has(new URL(url).protocol)) return 'allow'
    const frame = await ports.findFrame(frameId)
    const isMainFrame = frame === ports.mainFrame
    const isDocument = paused.resourceType === 'Document'
    if (isDocument && !(isMainFrame && ports.isAskedLoad())) {
      const event = preventable({ url, isMainFrame, frame })
      ports.raise(paused.redirectedRequestId === undefined ? 'will-navigate' : 'will-redirect', event)
      if (event.prevented) return 'cancel'
    }
    const resourceType = isDocument ? (isMainFrame ? 'mainFrame' : 'subFrame') : 'other'
    if (resourceType !== 'mainFrame' && !belongsToPage(url, ports.pageAddress())) return 'cancel'
    return ports.decide({ url, resourceType, frame, ...(frame === null ? {} : { pageId: ports.pageId }) })
  }

  browser.on('Fetch.requestPaused', async (paused) => {
    const { requestId, resourceType, responseStatusCode, responseHeaders } = paused
    if (responseStatusCode !== undefined) {
      const headers = [...(responseHeaders ?? []), DOCUMENT_POLICY]
      browser.tell('Fetch.continueResponse', {
        requestId,
        responseCode: responseStatusCode,
        responseHeaders: headers,
      })
      return
    }
    if (paused.responseErrorReason !== undefined) {
      browser.tell('Fetch.continueRequest', { requestId })
      return
    }
    const isDocument = resourceType === 'Document'
    if ((await decide(paused)) === 'allow' && (!isDocument || (await ports.scriptsInstalled))) {
      browser.tell('Fetch.continueRequest', { requestId, interceptResponse: isDocument })
    } else {
      // Any other reason would show the browser's own error page in place of the document that stands there.
      const errorReason = isDocument ? 'Aborted' : 'BlockedByClient'
      browser.tell('Fetch.failRequest', { requestId, errorReason })
    }
  })
  browser.tell('Fetch.enable', { patterns: [{ urlPattern: '*' }] })
}
