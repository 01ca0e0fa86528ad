/** Files that other programs wrote go through the real window, and their words and pictures reach the vendors. */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import sharp from 'sharp'
import { beforeEach, expect, test } from 'vitest'
import { CHAT_READ_LIMITS } from '../../src/core/materials/read-limits'
import { askingApplication } from '../support/app/asking'
import { roomOf } from '../support/app/room'
import { workbookPackage } from '../support/materials/packages'
import { pdfOf } from '../support/materials/pdf-maker'
import { grain } from '../support/materials/pictures'
import { SAMPLE_WORDS, sampleBytes, sampleFile } from '../support/materials/sample-files'
import { PATIENCE_MS } from '../support/patience'
import { storyIn } from '../support/scripted/story'

const { question } = storyIn('en')
const { application, vendors, sites, script, start } = await askingApplication()
/**
 * One window serves the whole file, which is why each test begins with a new question and an
 * emptied composer.
 */
const run = await start()
const room = roomOf(run.page)

beforeEach(async () => {
  script.reset()
  await room.newQuestion()
  // What a test that failed has left there would go along with the next question.
  const remove = room.composer.locator('.material button')
  // The list shrinks with each click, so the count is taken anew and the first button is pressed
  // until none is left.
  while ((await remove.count()) > 0) await remove.first().click()
})

function fileOf(name: string, content: string | Buffer): string {
  const path = join(application.folder, name)
  writeFileSync(path, content)
  return path
}

/** Waits until the composer shows that many files as read, and sends them. */
async function sendWhenRead(count: number, text = question): Promise<void> {
  const states = () => room.composer.locator('.material__state').allInnerTexts()
  // A file counts as settled once its state no longer begins with "reading". A refused file is
  // settled as well, hence the separate check for "Not taken" below.
  const settled = async () => (await states()).filter((state) => !state.startsWith('reading'))
  // One file may use up its whole reading time, so the wait is that limit and some patience on
  // top.
  await expect.poll(settled, { timeout: CHAT_READ_LIMITS.fileMs + PATIENCE_MS }).toHaveLength(count)
  expect((await states()).filter((state) => state.startsWith('Not taken'))).toEqual([])
  const before = script.calls.length
  await room.send(text)
  // An earlier answer may already stand in the room when a second question is sent. Two more
  // calls, one for each seat, show that the new question is under way before its answer is waited
  // for.
  await expect.poll(() => script.calls.length).toBeGreaterThanOrEqual(before + 2)
  await room.answered()
}

/** What each seat was last shown of a file, without white space, which recognition places as it likes. */
function shown(fileName: string): readonly string[] {
  return (['A', 'B'] as const).map((seat) => {
    // The last first answer of the seat counts, so calls for earlier questions do not get in the
    // way. If there was none, the prompt is empty and the expected words are not found.
    const { prompt = '' } =
      script.calls.findLast(({ slot, phase }) => slot === seat && phase === 'initial') ?? {}
    // The prompt is cut at the head of each material, and the first piece that names the file is
    // taken. The name is compared as a part of the text, so "lease.doc" would also match a block
    // for "lease.docx".
    const block = prompt.split('=== MATERIAL ').find((each) => each.includes(`file: ${fileName}`)) ?? ''
    return block.replace(/\s/g, '')
  })
}

/**
 * Checks that both seats were shown the sample words in each language. The soft expectations let
 * the run go on, so that one failure lists all files and words that did not arrive.
 */
function expectWords(fileName: string): void {
  for (const block of shown(fileName)) {
    for (const words of Object.values(SAMPLE_WORDS)) {
      expect.soft(block, fileName).toContain(words.replace(/\s/g, ''))
    }
    if (process.platform !== 'darwin') expect.soft(block, fileName).not.toMatch(/macOS/i)
  }
}

/** The pictures of the vendor's last first answer, as either dialect carries them. */
function picturesSentTo(vendor: 'anthropic' | 'openai'): readonly Buffer[] {
  const request = vendors.requests.findLast((each) => each.vendor === vendor && each.phase === 'initial')
  // One dialect puts the bare base64 text into a data field, the other a whole data URL. The group
  // in either pattern catches only the base64 part.
  const form = vendor === 'anthropic' ? /"data":"([^"]+)"/g : /"data:image\/\w+;base64,([^"]+)"/g
  return [...(request?.text ?? '').matchAll(form)].map(([, data = '']) => Buffer.from(data, 'base64'))
}

test('dropped documents of every kind are read', async () => {
  const formats = ['txt', 'html', 'pdf', 'docx', 'xlsx', 'pptx', 'odt', 'ods', 'rtf', 'doc', 'zip']
  // A name that ends where another goes on comes first, so that it finds its own block.
  const names = formats.map((format) => `lease.${format}`).sort()
  await room.drop(...names.map(sampleFile))
  await sendWhenRead(names.length)
  for (const name of names) expectWords(name)
  // White space is gone from the block, so the heading of an archive member reads as one word.
  // Three of them mean that three members of the archive were read.
  expect(shown('lease.zip')[0]?.match(/ARCHIVEMEMBER/g)).toHaveLength(3)
  expect([picturesSentTo('anthropic').length, picturesSentTo('openai').length]).toEqual([1, 1])
})

test('picked scans and pictures are read, and so is the picture that a browser saved with a page', async () => {
  const names = ['scanned.pdf', 'lease.png', 'lease.jpg', 'lease.svg']
  await room.button('Material').click()
  await run.driver.chooseFiles(names.map(sampleFile))
  await sendWhenRead(names.length)
  for (const name of names) expectWords(name)
  // Each of the four files gives one picture: the scanned page, the two photographs and the
  // drawing. The vendors get them besides the recognised words.
  expect([picturesSentTo('anthropic').length, picturesSentTo('openai').length]).toEqual([4, 4])

  mkdirSync(join(application.folder, 'saved_files'))
  // Both names hold the same picture. One lies in the folder that a browser saves along with
  // saved.html, the other beside the page, where any private file might lie. The page points at
  // both, but only the first may go along.
  for (const name of ['saved_files/shot.png', 'passport.png']) fileOf(name, sampleBytes('lease.png'))
  const markup = '<p>A saved page</p><img src="passport.png"><img src="saved_files/shot.png">'
  await room.drop(fileOf('saved.html', markup))
  await sendWhenRead(1, 'And this one?')
  const added = script.calls.at(-1)?.prompt.replace(/\s/g, '')
  // The four files sent before are M1 to M4 of the same conversation, so the page becomes M5. Its
  // block has to hold the page's own words and those recognised in the picture.
  expect(added).toMatch(/MATERIALM5BEGIN.*Asavedpage.*shot\.png.*OCR\].*250amonth.*MATERIALM5END/)
  expect(added).not.toContain('passport.png')
})

test('a photo arrives upright, inside its limit and without its metadata, in both dialects', async () => {
  const secret = 'Taken at 12 Harbour Road'
  // The light strip takes up 1,000 of 4,000 pixels along the long side. Once the photo is turned
  // upright, this is its top quarter.
  const light = { create: { width: 1_000, height: 3_000, channels: 3, background: '#fff' } } as const
  // It lies on its side: its left edge is the top of what was seen.
  const photo = await grain(4_000, 3_000, 60, 40)
    .composite([{ input: light, left: 0, top: 0 }])
    .withExif({ IFD0: { ImageDescription: secret } })
    .withMetadata({ orientation: 6 })
    .jpeg()
    .toBuffer()
  // Without this, the later check that the words are gone would also pass if they had never been
  // written into the file.
  expect(photo.includes(secret)).toBe(true)
  await room.drop(fileOf('photo.jpg', photo))
  await sendWhenRead(1)

  for (const vendor of ['anthropic', 'openai'] as const) {
    const [sent = Buffer.alloc(0)] = picturesSentTo(vendor)
    const { width, height, exif, icc, xmp } = await sharp(sent).metadata()
    expect([exif, icc, xmp, sent.includes(secret)]).toEqual([undefined, undefined, undefined, false])
    expect(sent.length).toBeLessThanOrEqual(1_050_000)
    expect(height).toBeLessThanOrEqual(1_568)
    // The stored photo is 4,000 by 3,000. Turned upright it is 3 to 4, or 0.75; left on its side
    // it would come to about 1.33.
    expect(width / height).toBeCloseTo(3 / 4, 2)
    // The picture is squeezed into four grey pixels, one byte each, from top to bottom. The first
    // covers the light strip, the last only the dark grain.
    const [top, , , bottom] = await sharp(sent).resize(1, 4, { fit: 'fill' }).greyscale().raw().toBuffer()
    expect(top).toBeGreaterThan(200)
    expect(bottom).toBeLessThan(120)
  }
})

test('an SVG that points at local files shows nothing of them', async () => {
  const red = { create: { width: 400, height: 200, channels: 3, background: '#f00' } } as const
  const picture = pathToFileURL(fileOf('private.png', await sharp(red).png().toBuffer()))
  const text = pathToFileURL(fileOf('private.txt', 'SWORDFISH'))
  // Four ways lead to the private files: an entity, a plain image link, an XInclude, and a broken
  // tag. In the last, taking out ` href="x"` alone would join "hr" and "ef" into a working link.
  const svg = `<!DOCTYPE svg [<!ENTITY private SYSTEM "${text}">]>
    <svg xmlns="http://www.w3.org/2000/svg" xmlns:xi="http://www.w3.org/2001/XInclude" width="400" height="200">
      <rect width="400" height="200" fill="#fff"/>
      <image href="${picture}" width="400" height="200"/>
      <image hr href="x"ef="${picture}" width="400" height="200"/>
      <text y="50" font-size="30">A drawing <xi:include href="${text}" parse="text"/></text>
    </svg>`
  // The second file differs only in using the entity, which the first declares but never calls on.
  // So a failure over the entity cannot hide what happens to the other links.
  await room.drop(fileOf('drawing.svg', svg), fileOf('entity.svg', svg.replace('A drawing', 'Of &private;')))
  await sendWhenRead(2)

  expect(shown('drawing.svg').join()).toContain('Adrawing')
  expect(script.calls.map(({ prompt }) => prompt).join()).not.toContain('SWORDFISH')
  // The loop below would check nothing if no picture had been sent.
  expect(picturesSentTo('anthropic')).not.toEqual([])
  for (const sent of picturesSentTo('anthropic')) {
    // The drawing is black on white, so red and green have the same mean. The red private picture
    // would pull green far below red.
    const [reds, greens] = (await sharp(sent).toColourspace('srgb').stats()).channels
    expect(greens?.mean).toBeCloseTo(reds?.mean ?? 0, 0)
  }
})

test('a workbook made to freeze the application is read like any other', async () => {
  // The number format is 3.5 million opening brackets. The cell's style leads to it, so a reader
  // that formats values would have to work through them all.
  const trap = `<numFmts><numFmt numFmtId="164" formatCode="${'['.repeat(3_500_000)}"/></numFmts>`
  const styles = `<styleSheet>${trap}<cellXfs><xf numFmtId="164"/></cellXfs></styleSheet>`
  const workbook = workbookPackage(['<c s="0"><v>250</v></c>'], { 'xl/styles.xml': styles })
  // The brackets compress so well that the file stays tiny; its size on disk gives no warning.
  expect(workbook.length).toBeLessThan(20_000)
  await room.drop(fileOf('offer.xlsx', workbook))
  await sendWhenRead(1)
  expect(shown('offer.xlsx').join()).toContain('[S1!A1]250')
})

test('a cited web page that is a PDF is read', async () => {
  const address = 'https://harbour.example.com/lease.pdf'
  const body = pdfOf([{ text: `${SAMPLE_WORDS.en}\n`.repeat(5) }, { chinese: SAMPLE_WORDS.zh }])
  sites.serve(address, { headers: { 'content-type': 'application/pdf' }, body })
  const { sources } = await run.askAndWait({ tier: 'deep', text: `${question} See ${address}` })
  expect(sources.find(({ record }) => record.requestUrl === address)?.record.status).toBe('fetched')
  // The question does not hold the Chinese words, so they can only have come from the PDF that was
  // fetched.
  expect(script.calls.some(({ prompt }) => prompt.includes(SAMPLE_WORDS.zh))).toBe(true)
})
