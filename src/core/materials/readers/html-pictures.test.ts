import { symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { scratchFolder } from '../../../../test/support/scratch-folder'
import { withLimitations } from '../material-reading'
import { ExtractionError } from '../read-errors'
import { htmlPictureRefs } from './html-picture-refs'
import { htmlPicturesKey, type PictureReader, readHtmlPictures } from './html-pictures'
import { htmlReading } from './html-reading'

const tagsOf = (...addresses: string[]) => addresses.map((address) => `<img src="${address}">`).join('')
const echo: PictureReader = async (bytes, name) => ({
  text: withLimitations(`${name} says ${bytes}`, ['a note']),
  tool: 'echo',
  image: bytes,
})

test.each([
  [tagsOf('https://example.com/a.png', '//example.com/a.png', 'file:///a.png'), { remote: 3, refs: [] }],
  [tagsOf('../a.png', '%2Fpage/a.png', 'a.txt', '%E0.png', '.'), { outside: 5, refs: [] }],
  [tagsOf('data:image/x-icon;base64,AA', 'data:image/png,AA', 'data:image/png;base64,'), { outside: 3 }],
  [tagsOf('b/a%20b.png?v=1#c', 'b/a%20b.png?v=1#c', ''), { outside: 0, refs: [{ path: '/page/b/a b.png' }] }],
  ['<!-- <img src=a.png> --><noscript><img src=b.png></noscript>', { refs: [] }],
  ['<IMG alt="the src=a.png" SRC = b&amp;c.png>', { refs: [{ name: 'b&c.png' }] }],
  [tagsOf(...Array.from({ length: 25 }, (_, n) => `${n}.png`)), { over: 5 }],
])('the references of %s', async (html, found) => {
  expect(await htmlPictureRefs(html, '/page')).toMatchObject(found)
})

test('no link leads out of the folder, and a picture keeps its number after unread ones', async () => {
  const [folder, elsewhere] = [scratchFolder(), scratchFolder()]
  writeFileSync(join(elsewhere, 'secret.png'), 'secret')
  symlinkSync(elsewhere, join(folder, 'out'))
  symlinkSync(join(elsewhere, 'secret.png'), join(folder, 'link.png'))
  writeFileSync(join(folder, 'Chart.PNG'), 'up')
  const inline = 'data:image/JPEG;base64,a G=k'
  const html = `${tagsOf('out/secret.png', 'link.png', 'a%00.png', 'Chart.PNG', inline, '//web/a.png')}`

  const found = await htmlPictureRefs(html, folder)
  const reading = htmlReading(['Rent'], await readHtmlPictures(found, folder, echo), [])
  expect(reading.text.split('\n\n').slice(0, -1)).toEqual([
    'Rent',
    '[picture 4 "Chart.PNG"; OCR]\npicture.png says up',
    '[picture 5 "inline-5.jpg"; OCR]\ninline-5.jpg says hi',
  ])
  expect(reading.limitations?.slice(1)).toEqual([
    '2 picture(s) of the page kept for a seat that reads pictures; every seat gets their OCR text.',
    '1 picture(s) linked from the web were not fetched.',
    "3 picture(s) outside the HTML file's folder, missing or unreadable were not read.",
  ])

  const key = await htmlPicturesKey(found.refs)
  writeFileSync(join(folder, 'Chart.PNG'), 'down')
  expect(await htmlPicturesKey(found.refs)).not.toBe(key)
})

test('only a lack of time fails the page', async () => {
  const found = await htmlPictureRefs(tagsOf('data:image/png;base64,aGk='), '/page')
  const read = (error: Error) => readHtmlPictures(found, '/page', () => Promise.reject(error))
  expect((await read(new ExtractionError('ATTACHMENT_EXTRACTION_LIMIT'))).notes).toHaveLength(1)
  await expect(read(new ExtractionError('ATTACHMENT_EXTRACTION_TIMEOUT'))).rejects.toThrow('TIMEOUT')
})
