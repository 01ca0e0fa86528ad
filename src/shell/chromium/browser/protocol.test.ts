/*
 * Drives connect over two in-memory streams, with the tests writing the browser's side by hand.
 * Ids start at 1 on each new connection, so an answer can name its command's id outright.
 */
import { PassThrough } from 'node:stream'
import { expect, test } from 'vitest'
import { connect } from './protocol'

function connected() {
  const [writing, reading] = [new PassThrough(), new PassThrough()]
  const connection = connect(writing, reading)
  const answer = (message: object) => reading.write(`${JSON.stringify(message)}\0`)
  return { ...connection, reading, answer }
}

test('texts arrive whole, wherever the pipe cuts them', async () => {
  const { browser, reading } = connected()
  const path = browser.send('DOM.getFileInfo', { objectId: '1' })
  // Each of the two Chinese characters takes three bytes in UTF-8, so decoding chunk by chunk
  // would garble them.
  for (const byte of Buffer.from('{"id":1,"result":{"path":"/文件"}}\0')) reading.write(Buffer.of(byte))
  expect(await path).toEqual({ path: '/文件' })
})

test('events go to their own session', () => {
  const { browser, page, reading } = connected()
  const heard: string[] = []
  browser.on('Page.frameStoppedLoading', () => heard.push('browser'))
  page('P').on('Page.frameStoppedLoading', ({ frameId }) => heard.push(frameId))
  const event = { method: 'Page.frameStoppedLoading', params: { frameId: 'F' } }
  // Emitted directly, so the listeners have run before the next line looks at what they heard.
  reading.emit('data', Buffer.from(`${JSON.stringify({ ...event, sessionId: 'P' })}\0`))
  expect(heard).toEqual(['F'])
})

test('a refused command names itself, and a broken pipe fails what waits and what follows', async () => {
  const { browser, reading, answer } = connected()
  const refused = browser.send('Page.reload', {})
  answer({ id: 1, error: { message: 'not now' } })
  await expect(refused).rejects.toThrow('Page.reload: not now')

  const waits = browser.send('Browser.close')
  // Destroying the stream leads to its 'close' event, which fails the waiting command; the later
  // one is refused on sending.
  reading.destroy()
  await expect(waits).rejects.toThrow('the browser is gone')
  await expect(browser.send('Browser.close')).rejects.toThrow('the browser is gone')
})
