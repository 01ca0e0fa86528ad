/*
 * Follows batches of files onto the disk and back out to the seats. `read` makes finished readings
 * in memory that go straight to `writeBatch`, so no real PDF or photo is parsed; only the refusals
 * pass through `inspectMaterials`. The tests then compare the views, the names left in the folder,
 * or what the readers and the seat annotation give back. `options` sets the last number given to
 * 3, so the first file accepted is M4 unless a test sets another number.
 */
import { readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { scratchFolder } from '../../../../test/support/scratch-folder'
import { pngPicture } from '../../../../test/support/servers/sites'
import { DEFAULT_CHAT_SEATS } from '../../../shared/seats/chat-seats'
import { annotateMaterials, liveMaterialSource, newToSeat } from '../../chat/service/seat-materials'
import type { MaterialReading } from '../material-reading'
import { seatBody } from '../seat-text'
import { inspectMaterials } from './inspect-materials'
import { materialImagePath, readMaterialSnapshot, readShownMaterial } from './material-files'
import { readMaterials, writeBatch } from './read-materials'
import type { ReadFile } from './reading'

const PICTURE = pngPicture(56, 56).body
/**
 * The seats differ in what the tests measure: A takes pictures and all of a text of 60,000
 * characters, B takes no picture and less of that text.
 */
const PROVIDERS = {
  A: DEFAULT_CHAT_SEATS.quick.A,
  B: { vendor: 'deepseek', access: 'api', engine: 'direct', model: 'deepseek-v4-pro' },
} as const

function options() {
  const directory = scratchFolder()
  return { directory, nextIndex: 3, allOrNothing: true, questionVersion: 2, seesImages: true, now: () => 7 }
}

/**
 * `chars` is counted by spreading the string, which goes by code points, and leaves out `further`.
 * An empty `tool` becomes an `extraction` of null in the view.
 */
function read(fileName: string, reading: Partial<MaterialReading>): ReadFile {
  return {
    status: 'read',
    fileName,
    extension: '',
    bytes: 9,
    chars: [...(reading.text ?? '')].length,
    addedAt: 7,
    reading: { text: '', tool: '', ...reading },
  }
}

// The capitals in `Lease.PDF` do not make it an unsupported type: it gets as far as being
// unreadable.
test.each([
  ['notes/a.txt', 'notes/a.txt', 'path_invalid'],
  ['/notes/README', 'README', 'unsupported_type'],
  ['/notes/Lease.PDF', 'Lease.PDF', 'unreadable'],
])('%s is refused', async (path, fileName, reason) => {
  expect(await readMaterials([{ path }], options())).toMatchObject({
    views: [{ fileName, reason }],
    accepted: [],
  })
})

test('one refused file keeps the others off the disk and without a number', async () => {
  const given = options()
  const refused = await inspectMaterials([{ path: 'relative.txt' }], given)
  // 'a😀' is three UTF-16 units but two code points, hence `chars: 2`. The accepted file keeps a
  // null id because the batch returns before any number is given.
  const { views } = await writeBatch([read('a.txt', { text: 'a😀' }), ...refused], given)
  expect(views).toMatchObject([{ id: null, status: 'accepted', chars: 2 }, { status: 'rejected' }])
  // Not even the `materials` folder exists, since the refusal comes before `mkdir`.
  expect(readdirSync(given.directory)).toEqual([])
})

test('the seats read what was written, each as much as it can take, and no picture through a link', async () => {
  const given = options()
  const { directory } = given
  const long = '字'.repeat(60_000)
  const files = [
    read('long.pdf', { text: long, pictures: [{ label: 'page 1', png: PICTURE }] }),
    read('photo.png', { image: PICTURE }),
  ]
  const { views, accepted } = await writeBatch(files, given)
  expect(accepted.map(({ id }) => id)).toEqual(['M4', 'M5'])

  const materials = await annotateMaterials(views, directory, PROVIDERS, false)
  // A gets all 60,000 characters, so `truncated` can only come from B: one seat that is shown less
  // is enough.
  expect(materials).toMatchObject([
    { truncated: true, seatChars: { A: 60_000 }, pictureSeats: { A: 1, B: 'text' } },
    { truncated: false, imageSeats: { A: 'image', B: 'none' } },
  ])
  const source = liveMaterialSource({ nonce: '0123456789ab', directory, materials, providers: PROVIDERS })
  expect(await source.text('M4')).toBe(long)
  // The photo has no text, so `storedText` wrote this sentence as its M5.txt.
  expect(await source.text('M5')).toMatch(/^IMAGE photo\.png: no readable text/)
  expect(await source.text('../M4')).toBeNull()
  expect(source.pictures('M4')).toEqual([{ label: 'page 1', path: join(directory, 'materials/M4.p1.png') }])

  const photo = materialImagePath(directory, 'M5')
  expect(source.image('M5')).toBe(photo)
  rmSync(photo)
  // The link leads to a real plain file, this test itself. A check that followed links would
  // accept it; `lstatSync` sees the link and refuses.
  symlinkSync(import.meta.filename, photo)
  expect(source.image('M5')).toBeNull()
})

test('a long text comes back as it was, wherever its pieces end, and a seat is shown the same of it', async () => {
  const given = options()
  // The leading 'a' shifts the emoji off the even boundaries. A write of 262,144 units would end
  // on the first half of a pair, and a read of 524,288 bytes ends three bytes into a four-byte
  // emoji. Without it both cuts would fall between emoji and prove nothing.
  const text = `a${'😀'.repeat(200_000)}`
  const further = ['字'.repeat(300_000), '\nEXTRACTION LIMITATIONS\nnote']
  const { views } = await writeBatch([read('a.txt', { text, further, tool: 'own' })], given)
  const whole = text + further.join('')
  // Compared to a boolean, so that a failure does not print hundreds of thousands of characters.
  expect((await readMaterialSnapshot(given.directory, 'M4')) === whole).toBe(true)
  expect(views).toMatchObject([{ truncated: true }])
  const shown = await readShownMaterial(given.directory, 'M4')
  if (shown === null) throw new Error('not read')
  const material = { extraction: 'own' }
  expect(seatBody(material, shown).body === seatBody(material, whole).body).toBe(true)
})

test('of a table in another script a seat is shown the end too', async () => {
  const given = options()
  // Each of the 23,000 rows has 4 characters and 12 blanks, 368,000 in all but only 92,000 that
  // are not blank. In UTF-8 that is 552,000 bytes, more than one read, so the end of the text
  // arrives in a second piece.
  const text = `${'字'.repeat(4)}${' '.repeat(12)}`.repeat(23_000)
  const { views } = await writeBatch([read('a.pdf', { text })], given)
  expect(views).toMatchObject([{ truncated: false }])
  const shown = await readShownMaterial(given.directory, 'M4')
  expect(shown && seatBody({ extraction: null }, shown).body === text).toBe(true)
})

test('with more pictures than a call carries, no page of a document counts as sent', async () => {
  const given = options()
  // Seven photos and one page make eight pictures. The document comes first in the batch, so its
  // view is the first one back, and `single` leaves A as its only seat.
  const photos = Array.from({ length: 7 }, () => read('photo.png', { image: PICTURE }))
  const document = read('a.pdf', { text: 'a', pictures: [{ label: 'page 1', png: PICTURE }] })
  const { views } = await writeBatch([document, ...photos], given)
  const [annotated] = await annotateMaterials(views, given.directory, PROVIDERS, true)
  expect(annotated?.pictureSeats).toEqual({ A: 0 })
})

test('what a seat has seen of the earlier pictures stays as it was, and another seat has not seen them', async () => {
  const given = options()
  const photos = Array.from({ length: 17 }, () => read('photo.png', { image: PICTURE }))
  const { views } = await writeBatch(photos, given)
  // Stands for an earlier send in which A got every picture but the first.
  const known = views.map((view, index) => ({
    ...view,
    imageSeats: { A: index === 0 ? 'none' : 'image' } as const,
  }))
  const seen = async (materials: typeof views) =>
    (await annotateMaterials(materials, given.directory, PROVIDERS, true)).map(
      ({ imageSeats }) => imageSeats?.A,
    )
  const latest = Array(15).fill('image')
  expect(await seen(known)).toEqual(['none', 'image', ...latest])
  // Once all 17 are new to A, only the last 15 count as sent: the second loses its 'image', while
  // above it kept the one on record.
  expect(await seen(newToSeat(known, 'A'))).toEqual(['none', 'none', ...latest])
})

test('the pictures of a send that was never saved do not pass to the next file of that number', async () => {
  const given = options()
  const folder = join(given.directory, 'materials')
  // Leaves M4.txt, M4.png and M4.p1.png behind. The next batch gets the same `nextIndex`, as if
  // this one had never been saved.
  await writeBatch([read('a.png', { image: PICTURE, pictures: [{ label: 'page 1', png: PICTURE }] })], given)
  // Number 3 is already given, so clearing must start at 4 and leave this file alone.
  writeFileSync(join(folder, 'M3.png'), PICTURE)
  await writeBatch([read('a.txt', { text: 'a' })], given)
  expect(readdirSync(folder).sort()).toEqual(['M3.png', 'M4.txt'])
})

test('a write that fails takes the files of its batch with it', async () => {
  // The first file becomes M9999 and is written; the second would be M10000, which the id pattern
  // does not take, so the failure comes with files already on the disk.
  const given = { ...options(), nextIndex: 9_998 }
  const files = [read('last.png', { image: PICTURE }), read('one too many.txt', { text: 'a' })]
  await expect(writeBatch(files, given)).rejects.toThrow('chat_material_id_invalid')
  expect(readdirSync(join(given.directory, 'materials'))).toEqual([])
})
