/** Pages that seats and the user name, from the first request to the pictures under the answer. */
import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { SourceRecord } from '../../src/shared/question/sources'
import { askingApplication } from '../support/app/asking'
import { storyIn } from '../support/scripted/story'
import { articlePage, pngPicture, redirectTo, startSites } from '../support/servers/sites'

const { question, pages } = storyIn('en')
const [trial] = pages

const sites = await startSites()
afterAll(() => sites.close())
for (const [index, { url, title, text }] of pages.entries()) {
  sites.serve(url, articlePage({ title, paragraphs: [text], picture: '/chart.png' }))
  sites.serve(new URL('/chart.png', url).href, pngPicture(640, 360, index))
}

const { script, start, questionFile } = await askingApplication({ pages: true, statement: true })
/**
 * One run serves all the tests here, so a setting changed by one of them, such as the language,
 * still holds in the next.
 */
const run = await start(sites.env)

test('named pages are kept, shown to the checking seats, quoted from, and give the answer its pictures', async () => {
  const view = await run.askAndWait({ tier: 'deep', text: `${question} See ${trial.url}` })
  expect(view.run.status).toBe('committed')

  const read = (path: string) => readFileSync(join(dirname(questionFile(view.questionId)), path), 'utf8')
  const records: SourceRecord[] = JSON.parse(read('sources/registry.json')).records
  // A seat checks with the pages that the other one named, and seat A names both.
  const check = script.calls.find(({ slot, phase }) => slot === 'B' && phase === 'cross_check')
  for (const { url, text } of pages) {
    const record = records.find(({ requestUrl }) => requestUrl === url)
    expect(read(record?.snapshotPath ?? 'none')).toBe(text)
    // The backslash and the n are two characters here: the prompt is searched in a form with
    // escaped line breaks. The page's text must stand directly before the end mark of its own
    // source.
    expect(check?.prompt).toContain(`${text}\\n=== SOURCE ${record?.sourceId} END`)
  }
  expect(view.sources.flatMap(({ layers }) => layers?.quotes ?? [])).toContainEqual(
    expect.objectContaining({ status: 'verbatim' }),
  )

  const { images } = await run.invoke('chat.answerImages', {
    questionId: view.questionId,
    questionVersion: 1,
  })
  expect(images.map(({ pageUrl }) => pageUrl)).toContain(trial.url)
  // The window itself decodes the picture. The chart was served 640 wide, so the same width here
  // means that it can be drawn and was not scaled.
  const drawnWidth = await run.page.evaluate(async (address) => {
    const picture = Object.assign(new Image(), { src: address })
    await picture.decode()
    return picture.naturalWidth
  }, images[0]?.dataUrl ?? '')
  expect(drawnWidth).toBe(640)
})

test('a picture that would take gigabytes to draw never reaches the window', async () => {
  // The first page keeps its chart, so the answer still has one picture to offer. At 32,000 by
  // 16,000 the other has 512 million points, or about 2 GB at four bytes each.
  const [, { url, title, text }] = pages
  sites.serve(url, articlePage({ title, paragraphs: [text], picture: '/huge.png' }))
  sites.serve(new URL('/huge.png', url).href, pngPicture(32_000, 16_000, 0, 1))
  const { questionId } = await run.askAndWait({ tier: 'deep' })
  const { images } = await run.invoke('chat.answerImages', { questionId, questionVersion: 1 })
  expect(images.map(({ pageUrl }) => pageUrl)).toEqual([trial.url])
  // The picture was asked for, so it is missing from the answer because it was turned down and not
  // because nobody looked for it.
  expect(sites.requests.join()).toContain('/huge.png')
})

test('pages and pictures are asked for in the language of the window', async () => {
  const [{ url, title, text }] = storyIn('zh').pages
  const picture = new URL('/chart-zh.png', url).href
  sites.serve(url, articlePage({ title, paragraphs: [text], picture }))
  await run.invoke('settings.patch', { key: 'appearance', patch: { language: 'zh' } })
  // The languages are emptied after the setting has changed, so a single entry afterwards means
  // that page and picture went out with the same header. The list of requests is not emptied,
  // hence a picture name that the tests above do not use.
  sites.languages.clear()
  const { questionId } = await run.askAndWait({ tier: 'deep' })
  await run.invoke('chat.answerImages', { questionId, questionVersion: 1 })
  expect(sites.requests).toContain(picture)
  expect([...sites.languages]).toEqual(['zh-CN, zh;q=0.9, en;q=0.8'])
})

test('no address leads into this machine, and none past a robots file', async () => {
  const inside = `${sites.env.KESTRANE_E2E_WEB_ORIGIN}/secret`
  sites.serve('https://trap.example.com/robots.txt', { body: 'User-agent: *\nDisallow: /secret' })
  // In this host 0x7f is 127 and the missing parts are zeros, so it is a loopback address. The
  // robots file bars /secret but not /away, so the refusal has to come at the target of the
  // redirect.
  sites.serve('https://trap.example.com/away', redirectTo('http://0x7f.1/secret'))
  const addresses = [inside, 'https://trap.example.com/away', 'https://trap.example.com/secret']

  const view = await run.askAndWait({ tier: 'deep', text: `${question} ${addresses.join(' ')}` })
  const endings = addresses.map((address) => {
    const record = view.sources.find(({ record }) => record.requestUrl === address)?.record
    return record?.refusal ?? record?.status
  })
  expect(endings).toEqual(['port', 'ip_loopback', 'robots_disallowed'])
  // The refusals have to come before the request: no address with this word in it may have reached
  // the test servers.
  expect(sites.requests.join()).not.toContain('secret')
})
