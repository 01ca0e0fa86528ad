import { expect, test } from 'vitest'
import { createStandInShell, standInFrame } from '../../../test/support/shell/stand-in-shell'
import type { ShellFrame } from '../../shell/shell'
import { installArtifactPreviewSecurity, isPreviewUrl } from './preview-security'

const HOST = 'file:///app/renderer/index.html?kestrane-theme=dark'
const PREVIEW = 'file:///app/renderer/artifact-preview.html'
const OUTSIDE = 'https://example.com/'

/** A page with a preview frame (2) under the main frame (1), and a frame (3) inside the preview. */
function pageWithPreview() {
  const stand = createStandInShell()
  const window = stand.openWindow()
  const main: ShellFrame = standInFrame({ frameTreeNodeId: 1, url: HOST })
  const preview = standInFrame({ frameTreeNodeId: 2, processId: 7, routingId: 2, parent: main, top: main })
  const inner = standInFrame({ frameTreeNodeId: 3, processId: 7, routingId: 3, parent: preview, top: main })
  // Replaces the list of living frames. The main frame is copied for this, while `main` itself
  // stays the parent and top of the others.
  const show = (frames: readonly ShellFrame[]) => {
    window.mainFrame = { ...main, framesInSubtree: frames }
  }
  show([main, preview, inner])
  installArtifactPreviewSecurity(window.page)
  return { stand, window, main, preview, inner, show }
}

/**
 * A commit names its frame by process and routing id, so 7 and 2 have to match the preview frame
 * above.
 */
function commitPreview({ window }: ReturnType<typeof pageWithPreview>): void {
  window.commit({ url: PREVIEW, isMainFrame: false, processId: 7, routingId: 2 })
}

test('only the preview page loads in a frame, and only directly under the main page', () => {
  const { window, preview, inner } = pageWithPreview()
  const blocked = (url: string, frame: ShellFrame) =>
    window.navigate('will-navigate', { url, isMainFrame: false, frame })

  // The fragment does not count when the address is compared.
  expect(blocked(`${PREVIEW}#part`, preview)).toBe(false)
  // The address is right, but the parent of this frame is the preview and not the main page.
  expect(blocked(PREVIEW, inner)).toBe(true)
  expect(blocked(OUTSIDE, preview)).toBe(true)
  expect(window.navigate('will-redirect', { url: OUTSIDE, isMainFrame: false, frame: preview })).toBe(true)
})

test('a preview may write child frames in place while it stands', () => {
  const page = pageWithPreview()
  const { window, main, preview, inner, show } = page
  const blocked = () =>
    window.navigate('will-navigate', { url: 'about:srcdoc', isMainFrame: false, frame: inner })

  // The preview frame is in the tree, but its page has not been committed, so writing in place is
  // still refused.
  expect(blocked()).toBe(true)
  commitPreview(page)
  expect(blocked()).toBe(false)

  // Another frame commits after the preview was removed.
  show([main, inner])
  // The commit belongs to frame 3, yet permission ends because frame 2 has left the tree.
  window.commit({ url: 'about:srcdoc', isMainFrame: false, processId: 7, routingId: 3 })
  expect(blocked()).toBe(true)

  show([main, preview, inner])
  commitPreview(page)
  // A new main document ends the permission even though the old preview frame is still listed.
  window.commit({ url: HOST, isMainFrame: true, processId: 7, routingId: 1 })
  expect(blocked()).toBe(true)
})

test('frames below the main page fetch local data only', () => {
  const { stand, main, preview, inner } = pageWithPreview()
  const decide = stand.filterRequest
  // Each case holds a name, a request and the expected decision. A missing frame is refused for
  // ordinary requests but not for the main document, which is asked for before it has one here.
  const cases: [string, Parameters<typeof decide>[0], 'allow' | 'cancel'][] = [
    ['script of the main page', { url: OUTSIDE, resourceType: 'other', frame: main }, 'allow'],
    ['the main document', { url: HOST, resourceType: 'mainFrame', frame: null }, 'allow'],
    ['picture of the preview', { url: OUTSIDE, resourceType: 'other', frame: preview }, 'cancel'],
    ['data picture of the preview', { url: 'data:,x', resourceType: 'other', frame: preview }, 'allow'],
    ['an unknown frame', { url: OUTSIDE, resourceType: 'other', frame: null }, 'cancel'],
    ['an address that does not parse', { url: 'nonsense', resourceType: 'other', frame: null }, 'cancel'],
    ['the preview document', { url: PREVIEW, resourceType: 'subFrame', frame: preview }, 'allow'],
    ['a nested preview document', { url: PREVIEW, resourceType: 'subFrame', frame: inner }, 'cancel'],
    ['another frame document', { url: OUTSIDE, resourceType: 'subFrame', frame: preview }, 'cancel'],
    ['another page', { url: OUTSIDE, resourceType: 'other', pageId: 99 }, 'allow'],
  ]
  // The names are compared along with the decisions, so a failure shows which case differs.
  expect(cases.map(([name, request]) => [name, decide(request)])).toEqual(
    cases.map(([name, , expected]) => [name, expected]),
  )
})

test('addresses that do not parse are no preview page', () => {
  // Either address may be the broken one; the answer is false and not an error.
  expect(isPreviewUrl('not an address', HOST)).toBe(false)
  expect(isPreviewUrl(PREVIEW, 'not an address')).toBe(false)
})
