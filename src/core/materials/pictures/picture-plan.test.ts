/*
 * Runs `planOutgoing` on candidates written as short strings, over a table of files held in
 * memory, with the real cleaner. `planOf` turns the strings into candidates, logs the paths that
 * are read and shortens the plan to what was sent and why the rest was not. The limits in force
 * follow from the cases: fifteen pictures, or six once pages from documents are added.
 */
import { expect, test } from 'vitest'
import {
  chunk,
  headerChunk,
  JPEG_FRAME,
  JPEG_SCAN,
  jpegOf,
  plainPng,
  pngOf,
  segment,
} from '../../../../test/support/materials/pictures'
import { planOutgoing } from './picture-plan'
import { stripImageMetadata } from './strip-metadata'

/**
 * 1,050,000 bytes give 1,400,000 base64 characters, which still fit; one byte more gives
 * 1,400,004. `wide` is one pixel over the side limit, and `broken` has no IEND, so it is
 * recognised but cannot be cleaned.
 */
const FILES: Readonly<Record<string, Buffer>> = {
  small: plainPng(),
  full: plainPng({ bytes: 1_050_000 }),
  over: plainPng({ bytes: 1_050_001 }),
  wide: plainPng({ width: 4097 }),
  text: Buffer.from('no picture'),
  broken: pngOf(headerChunk(), chunk('IDAT')),
  tagged: jpegOf(segment(0xfe, Buffer.from('a comment')), JPEG_FRAME, JPEG_SCAN),
}

/** A candidate is written "id file" or "id file label". */
async function planOf(...written: string[]) {
  const reads: string[] = []
  const candidates = written.map((each) => {
    const [id = '', path = '', label = null] = each.split(' ')
    return { id, title: id, label, path }
  })
  const read = async (path: string) => {
    reads.push(path)
    // A path that is not in the table, such as `locked`, fails like a file that may not be opened.
    return FILES[path] ?? Promise.reject(new Error('EACCES'))
  }
  const plan = await planOutgoing(candidates, {
    read,
    sanitize: stripImageMetadata,
    order: ['M1', 'M2', 'M3'],
  })
  return {
    ...plan,
    reads,
    sent: plan.chosen.map(({ id, label }) => label ?? id),
    reasons: plan.skipped.map(({ reason }) => reason),
  }
}

const times = (count: number, candidate: string) => Array.from({ length: count }, () => candidate)

test('a picture leaves cleaned, under the type of its bytes', async () => {
  const { chosen } = await planOf('M1 tagged')
  expect(chosen).toMatchObject([{ id: 'M1', title: 'M1', label: null, mediaType: 'image/jpeg' }])
  expect(await chosen[0]?.data.text()).toBe(jpegOf(JPEG_FRAME, JPEG_SCAN).toString('base64'))
})

test('the latest pictures go, and the others only make room for them', async () => {
  const ids = Array.from({ length: 17 }, (_, index) => `M${index + 1}`)
  const plan = await planOf(...ids.map((id) => `${id} full`))
  expect(plan.sent).toEqual(ids.slice(2))
  expect(plan.skipped).toEqual(['M2', 'M1'].map((id) => ({ id, label: null, reason: 'no_room' })))
  // M2 and M1 are turned away for lack of room before their files are opened, so 17 candidates
  // cause 15 reads.
  expect(plan.reads).toHaveLength(15)
})

test.each([
  ['locked', 'unreadable'],
  ['broken', 'sanitize_failed'],
  ['over', 'oversize'],
  ['wide', 'dimensions'],
  ['text', 'unsupported'],
])('a picture that is %s is left out alone', async (file, reason) => {
  expect(await planOf('M1 small', `M2 ${file}`, 'M3 small')).toMatchObject({
    sent: ['M1', 'M3'],
    skipped: [{ id: 'M2', reason }],
  })
})

test('the latest document gets the room first, and the pictures go in the order of the candidates', async () => {
  const pages = [1, 2, 3, 4].flatMap((page) => [`M2 small old${page}`, `M3 small new${page}`])
  const plan = await planOf('M1 small', ...pages)
  // M1 takes one place and the pages of M3 take four, which leaves the sixth for `old1`; it is
  // sent before `new1` because it stands first among the candidates.
  expect(plan.sent).toEqual(['M1', 'old1', 'new1', 'new2', 'new3', 'new4'])
  expect(plan.skipped).toMatchObject(Array(3).fill({ id: 'M2', reason: 'no_room' }))
})

test('pages fill a call up to six pictures, past those that cannot go', async () => {
  const pages = ['M2 over a', 'M2 locked b', 'M2 full c', 'M2 full d', 'M2 small e']
  expect(await planOf(...times(4, 'M1 full'), ...pages)).toMatchObject({
    sent: [...times(4, 'M1'), 'c', 'd'],
    reasons: ['oversize', 'unreadable', 'no_room'],
  })
  // Seven pictures are already past six, so no page joins them, but none of the seven is given up
  // either.
  expect((await planOf(...times(7, 'M1 small'), 'M2 small a')).sent).toEqual(times(7, 'M1'))
})
