/** A long conversation in the running window: what is drawn of it, and where the user is led in it. */
import { expect, test } from 'vitest'
import { askingApplication } from '../support/app/asking'
import { textOf } from '../support/app/looks'
import { roomOf } from '../support/app/room'
import { storyIn } from '../support/scripted/story'

const FOLLOW_UPS = 4

const { start } = await askingApplication({ pages: true })
const { page, ask, finished, invoke } = await start()

test('opens at the latest message, and a jump lands on its target though cards are drawn on the way', async () => {
  const questionId = await ask({ tier: 'deep' })
  await finished(questionId)
  for (let n = 1; n <= FOLLOW_UPS; n += 1) {
    await invoke('chat.interject', { questionId, text: `The house has ${n} floors.`, mode: 'soft' })
    await expect.poll(async () => (await finished(questionId)).versions.length).toBe(n + 1)
  }

  const { stream, answered, openDetail } = roomOf(page)
  const cards = stream.locator('.chat-answer')
  /** From the top edge of the stream. */
  const heightOf = (selector: string) =>
    stream.evaluate((element, wanted) => {
      const target = [...element.querySelectorAll(wanted)].at(-1)
      return Math.round((target?.getBoundingClientRect().top ?? 0) - element.getBoundingClientRect().top)
    }, selector)
  // The detail that was opened once is open in all of it from the next start on.
  await page.reload()
  await openDetail()
  await page.reload()
  await answered()
  await expect.poll(() => heightOf('.said')).toBe(24)
  const drawn = await cards.count()
  expect(drawn).toBeLessThanOrEqual(FOLLOW_UPS)

  const link = cards.first().locator('nav a').first()
  const target = await link.getAttribute('href')
  await link.evaluate((element: HTMLElement) => element.click())
  await expect.poll(() => cards.count()).toBeGreaterThan(drawn)
  await expect.poll(() => heightOf(`[id="${target?.slice(1)}"]`)).toBe(12)
})

test('a message can name a proposal by the number on screen, and both seats know which one it is', async () => {
  const { send, answered, card, ask: askInRoom } = roomOf(page)
  await askInRoom(storyIn('en').question, 'Deep')
  await answered()
  const second = card.locator('.plan', { hasText: 'Get two surveyed quotes' })
  await textOf(second.locator('.item-number')).toBe('2')

  await send('Write out proposal 2.')
  await card.getByText('version 2').waitFor()
  await answered()
  // The conclusion may still be being typed.
  await card.locator('.answer-page', { hasText: 'Get two surveyed quotes - A survey settles' }).waitFor()
})
