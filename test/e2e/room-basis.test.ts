/** From a source in the basis panel to its page, which only ever opens in the system's browser. */
import { delimiter } from 'node:path'
import { expect, test } from 'vitest'
import { askingApplication } from '../support/app/asking'
import { roomOf } from '../support/app/room'
import { storyIn } from '../support/scripted/story'
import { fakeProgram } from '../support/shell/fake-program'

const story = storyIn('en')
const { application, start } = await askingApplication({ pages: true })
const opener = fakeProgram(application.folder, process.platform === 'darwin' ? 'open' : 'xdg-open')

test("a source's title opens its page outside the application, however it is activated", async () => {
  const { page } = await start({ PATH: [application.folder, process.env['PATH']].join(delimiter) })
  const room = roomOf(page)
  await room.ask(story.question)
  await room.answered()
  await room.openPanel()
  const [windowAddress, windows] = [page.url(), page.context().pages().length]

  const [{ title, url }] = story.pages
  const link = room.panel.getByRole('link', { name: title })
  await link.click()
  await link.click({ button: 'middle' })
  await link.press('Enter')

  // Three activations must give three calls, each with the address alone, while the window's own
  // address and the number of pages stay as they were.
  await expect.poll(() => opener.calls().map(({ args }) => args)).toEqual([[url], [url], [url]])
  expect([page.url(), page.context().pages().length]).toEqual([windowAddress, windows])
})
