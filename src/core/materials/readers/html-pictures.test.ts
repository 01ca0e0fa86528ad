/*
 * Checks the way of a page's pictures from the addresses in its tags to the finished reading. The
 * first table looks at the references alone and needs no files. The second test lays out real
 * folders with links and sends a page through htmlPictureRefs, readHtmlPictures and htmlReading in
 * turn. The third uses pictures held in the addresses themselves, so that only order, deadlines
 * and failures matter.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { farDeadline } from '../../../../test/support/patience'
import { scratchFolder } from '../../../../test/support/scratch-folder'
import { withLimitations } from '../material-reading'
import { ExtractionError } from '../read-errors'
import { htmlPictureRefs } from './html-picture-refs'
import { type PictureReader, readHtmlPictures } from './html-pictures'
import { htmlReading } from './html-reading'

const tagsOf = (...addresses: string[]) => addresses.map((address) => `<img src="${address}">`).join('')
const echo: PictureReader = async (bytes, name) => ({
  text: withLimitations(`${name} says ${bytes}`, ['a note']),
  tool: 'echo',
  image: bytes,
})

// The 25 different addresses in the last row leave 5 over, so 20 are kept. An address given twice
// makes one reference, and an empty one is not even counted as outside.
test.each([
  [tagsOf('https://example.com/a.png', '//example.com/a.png', 'file:///a.png'), { remote: 3, refs: [] }],
  [tagsOf('../a.png', '%2Fpage/a_files/a.png', 'a_files/a.txt', '%E0.png', '.'), { outside: 5, refs: [] }],
  [
    tagsOf('passport.png', 'a_files/../passport.png', 'b_files/a.png', 'a_files2/a.png', 'a_files'),
    { outside: 5, refs: [] },
  ],
  [
    tagsOf(
      './a_files/b/c.png',
      'a-Dateien/a.png',
      'a_fichiers/a.png',
      'a_archivos/a.png',
      'a_file/a.png',
      'a.files/a.png',
    ),
    { outside: 0, refs: Array(6).fill({ kind: 'local' }) },
  ],
  [tagsOf('data:image/x-icon;base64,AA', 'data:image/png,AA', 'data:image/png;base64,'), { outside: 3 }],
  [
    tagsOf('a_files/a%20b.png?v=1#c', 'a_files/a%20b.png?v=1#c', ''),
    { outside: 0, refs: [{ path: '/page/a_files/a b.png' }] },
  ],
  ['<!-- <img src=a_files/a.png> --><noscript><img src=a_files/b.png></noscript>', { refs: [] }],
  ['<IMG alt="the src=a.png" SRC = a_files/b&amp;c.png>', { refs: [{ name: 'b&c.png' }] }],
  [tagsOf(...Array.from({ length: 25 }, (_, n) => `a_files/${n}.png`)), { over: 5 }],
])('the references of %s', async (html, found) => {
  // Only the fields named in a row are compared, but a list must match in length too: `refs: []`
  // demands that there are none, while a row without `refs` says nothing about them.
  expect(await htmlPictureRefs(html, '/page/a.html')).toMatchObject(found)
})

test('no link leads out of the folder, and a picture keeps its number after unread ones', async () => {
  const [folder, elsewhere] = [scratchFolder(), scratchFolder()]
  const page = join(folder, 'a.html')
  const saved = join(folder, 'a_files')
  mkdirSync(saved)
  writeFileSync(page, '')
  // Both folders get a readable file of this name, so a link that was followed would show "secret"
  // in the text instead of failing as missing.
  for (const own of [folder, elsewhere]) writeFileSync(join(own, 'passport.png'), 'secret')
  symlinkSync(elsewhere, join(saved, 'out'))
  // This link leads back to the page's own folder: the address looks like one of the page's
  // pictures, but its real path lies beside the page.
  symlinkSync(folder, join(folder, 'a.files'))
  symlinkSync(join(elsewhere, 'passport.png'), join(saved, 'link.png'))
  writeFileSync(join(saved, 'Chart.PNG'), 'up')
  const inline = 'data:image/JPEG;base64,a G=k'
  const html = tagsOf(
    'a_files/out/passport.png',
    'a.files/passport.png',
    'a_files/link.png',
    'a_files/a%00.png',
    'a_files/Chart.PNG',
    inline,
    '//web/a.png',
  )

  const found = await htmlPictureRefs(html, page)
  const reading = htmlReading(['Rent'], await readHtmlPictures(found, page, farDeadline(), echo), [])
  // The last part, cut off here, holds the limitations. Chart.PNG is fifth in the page and stays
  // picture 5 though four before it failed; its label keeps the name, while the reader gets
  // "picture.png".
  expect(reading.text.split('\n\n').slice(0, -1)).toEqual([
    'Rent',
    '[picture 5 "Chart.PNG"; OCR]\npicture.png says up',
    '[picture 6 "inline-6.jpg"; OCR]\ninline-6.jpg says hi',
  ])
  // The four unread ones are the two paths through linked folders, the linked file and the name
  // with a NUL, which `lstat` rejects.
  expect(reading.limitations?.slice(1)).toEqual([
    '2 picture(s) of the page kept for a seat that reads pictures; every seat gets their OCR text.',
    '1 picture(s) linked from the web were not fetched.',
    '4 picture(s) outside the folder saved with the page, missing or unreadable were not read.',
  ])
})

test('a late picture costs only itself, and photos come last', async () => {
  const names = ['a.jpg', 'b.png', 'c.heic', 'd.gif', 'e.webp', 'f.heif']
  const found = await htmlPictureRefs(
    tagsOf(...names.map((name) => `data:image/${name.slice(2)};base64,aGk=`)),
    '/page/a.html',
  )
  const endings: string[] = []
  const deadline = farDeadline()
  const reading = await readHtmlPictures(found, '/page/a.html', deadline, async (bytes, name, until) => {
    const ending = name.slice(name.indexOf('.') + 1)
    // Noted on entry, so the list shows the order in which pictures are started, not finished.
    endings.push(ending)
    // The last one may take all the time that is left.
    expect(until < deadline - 1_000).toBe(ending !== 'heif')
    // A timeout counts as late and the limit below as unread, so each ends up in a different note.
    if (ending === 'png') throw new ExtractionError('ATTACHMENT_EXTRACTION_TIMEOUT')
    if (ending === 'gif') throw new ExtractionError('ATTACHMENT_EXTRACTION_LIMIT')
    // A reading that came back partial is no failure: its empty text gives no section, but its
    // image is kept and its last limitation becomes a note.
    const late = { text: '', limitations: ['a note', 'No time.'], partial: true, image: bytes }
    return ending === 'heic' ? { tool: 'slow', ...late } : { text: ending, tool: 'quick' }
  })
  expect(endings).toEqual(['png', 'gif', 'webp', 'jpg', 'heic', 'heif'])
  expect(reading).toMatchObject({
    sections: [
      '[picture 1 "inline-1.jpg"; OCR]\njpg',
      expect.stringContaining('5'),
      expect.stringContaining('6'),
    ],
    pictures: [{ label: 'picture 3 "inline-3.heic"' }],
    partial: true,
  })
  expect(reading.notes.slice(1)).toEqual([
    expect.stringMatching(/^1 .*unreadable/),
    expect.stringMatching(/^1 .*no time/),
    'picture 3 "inline-3.heic": No time.',
  ])
})
