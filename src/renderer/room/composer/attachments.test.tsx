/*
 * Checks the way of a file from the offer to the words shown beside it: screening, a place among
 * the attached, the reading over the bridge, and the resulting preview. Readings are held back and
 * answered by hand, so that files can be removed or added again while one is still under way. The
 * attachment tests look at the store's paths, previews and note, and the last table renders the
 * preview itself.
 */
import { render } from '@testing-library/react'
import { expect, test } from 'vitest'
import { bridgeUnderTest } from '../../../../test/support/window/page-bridge'
import type { MaterialView } from '../../../shared/question/materials'
import { createAttachments, previewOf } from './attachments'
import { MaterialState } from './material-list'
import { type DroppedFile, screenDrop } from './screening'

const main = bridgeUnderTest()

/**
 * The path follows from the name, so two files of the same name count as the same attached file.
 */
const file = (name: string, more: Partial<DroppedFile> = {}): DroppedFile => ({
  name,
  path: `/${name}`,
  size: 1,
  directory: false,
  ...more,
})
/**
 * An accepted view holds only the fields that `previewOf` reads, hence the cast.
 */
const read = (fileName: string, chars: number) => ({ status: 'accepted', fileName, chars }) as MaterialView

// Several rows have more than one fault and so fix which reason wins: a folder without a path is
// `folder`, a `.Pages` folder is `resave_needed`, an `.exe` without a path is `path_invalid`. The
// size limit is inclusive: 30,000,000 bytes pass, one more does not.
test.each([
  [file('a.exe', { path: '' }), [{ reason: 'path_invalid' }]],
  [file('folder', { directory: true, isFolder: true }), [{ reason: 'folder' }]],
  [file('a.txt', { directory: true, isFolder: true, path: '' }), [{ reason: 'folder' }]],
  [file('a.Pages', { directory: true, isFolder: true }), [{ reason: 'resave_needed' }]],
  // A link, or a file that the picker could not examine.
  [file('a.txt', { directory: true, size: 0 }), [{ reason: 'path_invalid' }]],
  [file('a.txt', { size: 30_000_001 }), [{ reason: 'too_large', bytes: 30_000_001 }]],
  [file('a.txt', { size: 0 }), [{ reason: 'empty' }]],
  [file('Makefile', { size: 30_000_000 }), []],
])('screening %j refuses %j', (offered, refused) => {
  expect(screenDrop([offered], 0).rejected).toMatchObject(refused)
})

test('neither a refused file nor one that is attached already takes the last place', () => {
  const attachments = createAttachments()
  attachments.drop(Array.from({ length: 14 }, (_, n) => file(`${n}.txt`)))
  // With 14 attached, one place is left. `0.txt` is dropped from the offer as already there,
  // `a.exe` is refused, `b.txt` becomes the fifteenth and `c.txt` finds no room.
  attachments.drop(['0.txt', 'a.exe', 'b.txt', 'c.txt'].map((name) => file(name)))
  expect(attachments.paths().slice(13)).toEqual(['/13.txt', '/b.txt'])
  expect(attachments.store.getState().dropNote).toEqual({
    rejected: [
      { name: 'a.exe', reason: 'unsupported_type' },
      { name: 'c.txt', reason: 'too_many' },
    ],
  })
  // Nothing new is offered here, so nothing is refused, and the old note goes.
  attachments.drop([file('0.txt')])
  expect(attachments.store.getState().dropNote).toBeNull()
})

test('a refused file that is added again is read anew, though it has taken the last place', async () => {
  const readings = main.hold('chat.prepareMaterials')
  const attachments = createAttachments()
  const locked = { ...read('14.pdf', 0), status: 'rejected', reason: 'locked' } as MaterialView
  attachments.drop(Array.from({ length: 15 }, (_, n) => file(`${n}.pdf`)))
  // Verdicts are matched by position, not by file name, so the locked one falls to `/14.pdf`.
  await readings.answer({ materials: [...Array(14).fill(read('0.pdf', 1)), locked] })
  // The refused `14.pdf` is removed first, which brings 15 down to 14 and lets it in again.
  // `0.pdf` was accepted and is not read twice.
  attachments.drop([file('0.pdf'), file('14.pdf')])
  expect(main.sent('chat.prepareMaterials').at(-1)).toEqual({ materials: [{ path: '/14.pdf' }] })
  await readings.answer({ materials: [read('14.pdf', 9)] })
  const { previews, dropNote } = attachments.store.getState()
  expect([previews.size, previews.get('/14.pdf'), dropNote]).toMatchObject([15, { chars: 9 }, null])
})

test('a reading tells only of the files that still wait for it, and one that fails does not block', async () => {
  const readings = main.hold('chat.prepareMaterials')
  const attachments = createAttachments()
  const previews = () => Object.fromEntries(attachments.store.getState().previews)
  attachments.drop([file('a.txt')])
  attachments.remove('/a.txt')
  // The same path now waits for a second reading, and the first one no longer counts for it.
  attachments.drop([file('a.txt')])
  attachments.drop([file('b.txt'), file('c.png')])
  attachments.remove('/b.txt')

  await readings.answer({ materials: [read('a.txt', 1)] })
  // Index 1 counts among the readings still open: the second of `a.txt` comes first, then this
  // pair. `b.txt` must not come back, and `c.png` must still get the second verdict.
  await readings.answer({ materials: [read('b.txt', 2), read('c.png', 3)] }, 1)
  expect(previews()).toEqual({
    '/a.txt': { state: 'reading' },
    '/c.png': { state: 'ready', chars: 3, image: true },
  })
  await readings.fail()
  // Ready without `chars`: the failed reading left no verdict, and the file can still be sent.
  expect(previews()['/a.txt']).toEqual({ state: 'ready' })
})

// With no characters, the file's kind decides the words: an image is itself a picture, while a PDF
// or archive holds only pictures.
test.each([
  ['lease.pdf', 12_345, {}, 'read 12,345 characters'],
  ['lease.zip', 250, { partial: true }, 'read 250 characters (partly readable)'],
  ['cat.jpg', 0, {}, 'picture, no text in it'],
  ['cat.pdf', 0, {}, 'only pictures, no text in it'],
  ['cats.zip', 0, { partial: true }, 'only pictures, no text in it (partly readable)'],
] as const)('beside %s with %i characters %j stands "%s"', (name, chars, more, words) => {
  const { container } = render(<MaterialState preview={previewOf({ ...read(name, chars), ...more })} />)
  expect(container.textContent).toBe(words)
})
