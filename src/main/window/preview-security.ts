/**
 * What frames inside the window's page may load. The page may embed one preview page beside itself, directly
 * under its main frame, and that preview may hold frames whose content it writes in place. Every other frame,
 * and every outside request of a frame, is refused.
 */
import { parseUrl } from '../../shared/basics/parse-url'
import type { PageRequest, ShellFrame, ShellPage } from '../../shell/shell'

const PREVIEW_FILE = 'artifact-preview.html'
const PREVIEW_INNER_BOOTSTRAP_URL = 'about:srcdoc'

type PreviewFrame = {
  readonly frameTreeNodeId: number
  readonly parentFrameTreeNodeId: number | null
  readonly parentIsMain: boolean
}

/** The frame-tree ids of the preview frames that committed directly under the main frame. */
type PreviewRunners = Set<number>

/** Null when the frame is missing, detached or cannot be read. */
function describePreviewFrame(frame: ShellFrame | null | undefined): PreviewFrame | null {
  return readFrame(() => {
    if (frame == null || frame.detached) return null
    const parent = frame.parent
    return {
      frameTreeNodeId: frame.frameTreeNodeId,
      parentFrameTreeNodeId: parent?.frameTreeNodeId ?? null,
      parentIsMain: parent !== null && parent.parent === null,
    }
  })
}

/** Whether `value` is the preview page beside the page `host`; fragments play no part. */
export function isPreviewUrl(value: string, host: string): boolean {
  const target = parseUrl(value)
  const preview = parseUrl(PREVIEW_FILE, host)
  if (target === null || preview === null) return false
  target.hash = ''
  preview.hash = ''
  return target.href === preview.href
}

function nestedBelowHost(frame: PreviewFrame | null): boolean {
  return frame !== null && !frame.parentIsMain
}

function isRegisteredRunnerChild(frame: PreviewFrame | null, runners: PreviewRunners): boolean {
  return frame?.parentFrameTreeNodeId != null && runners.has(frame.parentFrameTreeNodeId)
}

function locallySafeProtocol(protocol: string): boolean {
  return protocol === 'about:' || protocol === 'blob:' || protocol === 'data:'
}

function artifactPreviewNavigationShouldBlock(
  target: string,
  host: string,
  frame: PreviewFrame | null,
  runners: PreviewRunners,
): boolean {
  if (isPreviewUrl(target, host)) return nestedBelowHost(frame)
  if (target === PREVIEW_INNER_BOOTSTRAP_URL) return !isRegisteredRunnerChild(frame, runners)
  return true
}

/** Whether the request's frame is the main frame; null when that is unknown. */
function requestFrameIsMain(frame: ShellFrame | null | undefined, main: ShellFrame): boolean | null {
  if (frame == null) return null
  return readFrame(() => frame.frameTreeNodeId === main.frameTreeNodeId)
}

/** Whether the page made the request; null when that is unknown. */
function requestBelongsToContents(request: PageRequest, page: ShellPage): boolean | null {
  if (request.pageId !== undefined) return request.pageId === page.id
  const frame = request.frame
  if (frame == null) return null
  return readFrame(() => {
    const main = page.mainFrame.frameTreeNodeId
    if (frame.frameTreeNodeId === main) return true
    return frame.top === null ? null : frame.top.frameTreeNodeId === main
  })
}

function artifactPreviewRequestShouldBlock(request: PageRequest, page: ShellPage): boolean {
  if (request.resourceType === 'subFrame') {
    return (
      !isPreviewUrl(request.url, page.mainFrame.url) || nestedBelowHost(describePreviewFrame(request.frame))
    )
  }
  if (request.resourceType === 'mainFrame') return false
  if (requestFrameIsMain(request.frame, page.mainFrame) === true) return false
  const target = parseUrl(request.url)
  return target === null || !locallySafeProtocol(target.protocol)
}

/** Keeps the runner set in step with a committed navigation of a frame below the main one. */
function registerRunnerCommit(
  page: ShellPage,
  commit: { readonly url: string; readonly processId: number; readonly routingId: number },
  runners: PreviewRunners,
): void {
  const frames = readFrame(() =>
    page.mainFrame.framesInSubtree.map((frame) => ({
      frame,
      id: frame.frameTreeNodeId,
      processId: frame.processId,
      routingId: frame.routingId,
    })),
  )
  if (frames === null) {
    runners.clear()
    return
  }
  const present = new Set(frames.map(({ id }) => id))
  for (const id of runners) if (!present.has(id)) runners.delete(id)

  const committed = frames.find(
    ({ processId, routingId }) => processId === commit.processId && routingId === commit.routingId,
  )
  const described = describePreviewFrame(committed?.frame)
  if (described === null) return
  if (isPreviewUrl(commit.url, page.mainFrame.url) && described.parentIsMain) {
    runners.add(described.frameTreeNodeId)
  } else {
    runners.delete(described.frameTreeNodeId)
  }
}

/** Puts the rules in force for the whole life of the page. */
export function installArtifactPreviewSecurity(page: ShellPage): void {
  const runners: PreviewRunners = new Set()

  for (const event of ['will-navigate', 'will-redirect'] as const) {
    page.on(event, (navigation) => {
      if (navigation.isMainFrame) return
      const frame = describePreviewFrame(navigation.frame)
      if (artifactPreviewNavigationShouldBlock(navigation.url, page.mainFrame.url, frame, runners)) {
        navigation.preventDefault()
      }
    })
  }

  page.on('did-navigate', (commit) => {
    if (commit.isMainFrame) runners.clear()
    else registerRunnerCommit(page, commit, runners)
  })

  page.storage.filterRequests((request) => {
    if (requestBelongsToContents(request, page) === false) return 'allow'
    return artifactPreviewRequestShouldBlock(request, page) ? 'cancel' : 'allow'
  })
}

/** Reading a frame that is gone throws; it then counts as unknown. */
function readFrame<T>(read: () => T): T | null {
  try {
    return read()
  } catch {
    return null
  }
}
