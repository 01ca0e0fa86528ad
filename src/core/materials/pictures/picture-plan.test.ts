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
import { judgePrimaryPictures, planOutgoing } from './picture-plan'
import { stripImageMetadata } from './strip-metadata'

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
  const data = jpegOf(JPEG_FRAME, JPEG_SCAN).toString('base64')
  expect((await planOf('M1 tagged')).chosen).toEqual([
    { id: 'M1', title: 'M1', label: null, mediaType: 'image/jpeg', data },
  ])
})

test.each([
  ['picture_too_many', times(7, 'M1 small'), 0],
  ['picture_unreadable', ['M1 small', 'M2 locked', 'M3 small'], 2],
  ['picture_strip_failed', ['M1 broken', 'M2 small'], 1],
  ['picture_too_large', ['M1 over', 'M2 small'], 1],
  ['picture_total_too_large', [...times(5, 'M1 full'), 'M2 small p1'], 5],
])('%s refuses the call, and nothing more is read', async (token, candidates, reads) => {
  const plan = await planOf(...candidates)
  expect(plan).toMatchObject({ chosen: [], refusal: { token } })
  expect(plan.reads).toHaveLength(reads)
})

test('a primary picture of an unknown kind or size is only skipped', async () => {
  expect(await planOf('M1 text', 'M2 wide', 'M3 small')).toMatchObject({
    refusal: null,
    sent: ['M3'],
    reasons: ['unsupported', 'dimensions'],
  })
})

test('the latest document gets the room first, and the pictures go in the order of the candidates', async () => {
  const pages = [1, 2, 3, 4].flatMap((page) => [`M2 small old${page}`, `M3 small new${page}`])
  const plan = await planOf('M1 small', ...pages)
  expect(plan.sent).toEqual(['M1', 'old1', 'new1', 'new2', 'new3', 'new4'])
  expect(plan.skipped).toEqual(Array(3).fill({ id: 'M2', reason: 'no_room' }))
})

test('the walk over pages goes on past a bad one, and ends at the first without room', async () => {
  const bad = ['M2 over a', 'M2 locked b', 'M2 broken c']
  expect(await planOf(...times(4, 'M1 full'), ...bad, 'M2 small d', 'M2 full e', 'M2 small f')).toMatchObject(
    {
      sent: [...times(4, 'M1'), 'd'],
      reasons: ['oversize', 'unreadable', 'sanitize_failed', 'no_room', 'no_room'],
    },
  )
})

test('too many outranks the fault of one file, which outranks the total', () => {
  const nearlyFull = { count: 3, total: 6_000_000 }
  expect(judgePrimaryPictures([400_000, 'unreadable', 200_000], nearlyFull)).toEqual({
    refusal: 'picture_unreadable',
    verdicts: ['picture_total_too_large', 'picture_unreadable', null],
  })
  expect(judgePrimaryPictures(['unreadable', 1, 1, 1], nearlyFull).refusal).toBe('picture_too_many')
})
