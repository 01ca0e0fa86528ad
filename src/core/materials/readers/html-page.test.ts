/*
 * Holds the two routes of `readHtmlPage`, in this process and through the child, to the same
 * result.
 */
import iconv from 'iconv-lite'
import { expect, test } from 'vitest'
import { farDeadline } from '../../../../test/support/patience'
import { chatReaderTools } from '../tools'
import { readHtmlPage } from './html-page'

/**
 * `aGk=` decodes to `hi`, and `a_files` is the folder name that belongs to a page called `a.html`.
 */
const PAGE =
  '<title>租约</title><img src="data:image/png;base64,aGk="><img src="a_files/b.png"><p>押金为两个月租金。</p>'

async function read(bytes: Buffer) {
  const page = await readHtmlPage(bytes, '/page/a.html', farDeadline(), chatReaderTools())
  return page && { found: page.found, notes: page.notes, text: (await page.text()).join('') }
}

test('a large page is read like a small one', async () => {
  const small = await read(iconv.encode(PAGE, 'gbk'))
  expect(small).toMatchObject({
    text: '租约\n\n押金为两个月租金。',
    notes: [expect.stringContaining('GB18030')],
  })
  expect(small?.found.refs).toMatchObject([{ bytes: Buffer.from('hi') }, { path: '/page/a_files/b.png' }])
  // These characters alone reach the 2,000,000 byte limit, so with the markup the page goes to the
  // child.
  const padding = `<!--${'x'.repeat(2_000_000)}-->`
  expect(await read(iconv.encode(PAGE + padding, 'gbk'))).toEqual(small)
  // One control byte at the end makes it no text, hence null.
  expect(await read(Buffer.concat([Buffer.from(PAGE + padding), Buffer.of(1)]))).toBeNull()
})
