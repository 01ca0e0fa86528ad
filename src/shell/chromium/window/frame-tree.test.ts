/*
 * Feeds the tree the browser's notices by hand and reads back its frames. An id without a known
 * parent stands for `main`, so 'M' has to be named before its children.
 */
import { expect, test } from 'vitest'
import { createFrameTree } from './frame-tree'

test('follows frames through navigation and removal, and a frame keeps its number', () => {
  const frames = createFrameTree()
  frames.navigated({ id: 'M', url: 'file:///page.html' })
  frames.attached('A', 'M')
  frames.attached('B', 'A')
  frames.navigated({ id: 'A', parentId: 'M', url: 'file:///a.html' })
  const a = frames.frame('A')
  expect(a).toMatchObject({ url: 'file:///a.html', parent: frames.main, top: frames.main, detached: false })
  // The new document of A has no frames yet.
  expect(frames.frame('B')).toBeNull()
  expect(frames.main.framesInSubtree).toEqual([frames.main, a])

  frames.navigated({ id: 'A', parentId: 'M', url: 'file:///a2.html' })
  expect(frames.frame('A')).toBe(a)

  // Clearing out the old document's frames marks the objects themselves, so the reference kept in
  // `a` still tells that its frame is gone.
  frames.navigated({ id: 'M', url: 'file:///next.html' })
  expect(a?.detached).toBe(true)
  expect(frames.main.framesInSubtree).toEqual([frames.main])
  expect(frames.main.url).toBe('file:///next.html')
})

test('a tree tells of frames that no event has named yet', () => {
  const frames = createFrameTree()
  const child = { frame: { id: 'C', parentId: 'M', url: '' } }
  // The parent is entered before its children. Were C looked up first, its parent would be unknown
  // and C would be taken for `main`.
  frames.learn({ frame: { id: 'M', url: 'file:///page.html' }, childFrames: [child] })
  expect(frames.frame('C')?.parent).toBe(frames.main)
  expect(frames.frame('M')).toBe(frames.main)
})
