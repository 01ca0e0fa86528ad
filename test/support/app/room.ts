/** The chat room of the running application, worked by mouse and keyboard. The window must be in English. */
import type { Locator, Page } from 'playwright-core'

export function roomOf(page: Page) {
  const button = (name: string) => page.getByRole('main').getByRole('button', { name, exact: true })
  const field = page.getByRole('textbox', { name: 'Question', exact: true })
  const composer = page.locator('.composer')
  const stream = page.locator('.chat-stream')
  const card = stream.locator('.chat-answer').last()
  /** Opens the detail. It stands below a finished reply, and no other. */
  const line = card.locator('.answer-page__line > [aria-expanded]')

  /** Presses Enter in the field as soon as the composer would send. */
  async function submit(): Promise<void> {
    await composer.locator('.composer__send:enabled').waitFor()
    await field.press('Enter')
  }

  /** Types over what the field holds, and sends it. */
  async function send(text: string): Promise<void> {
    await field.fill(text)
    await submit()
  }

  async function newQuestion(): Promise<void> {
    await page.getByRole('complementary').getByRole('button', { name: 'New question', exact: true }).click()
    await page.locator('.empty-room').waitFor()
  }

  /** Also where the user had it open before, and it still is. */
  async function open(control: Locator): Promise<void> {
    await control.waitFor()
    if ((await control.getAttribute('aria-expanded')) === 'false') await control.click()
  }

  return {
    button,
    field,
    composer,
    stream,
    /** The card of the current version. */
    card,
    line,
    panel: page.locator('.chat-panel'),
    openPanel: () => open(button('Basis ›')),
    /** All that stands behind the current reply. */
    openDetail: () => open(line),
    refusal: composer.getByRole('alert'),
    submit,
    send,
    newQuestion,
    /** Drags files from the desktop onto the composer, which stays in place while an answer is drawn. */
    async drop(...files: readonly string[]): Promise<void> {
      const session = await page.context().newCDPSession(page)
      await composer.locator('textarea:enabled').waitFor()
      const { x = 0, y = 0 } = (await field.boundingBox()) ?? {}
      const data = { items: [], files: [...files], dragOperationsMask: 1 }
      for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
        await session.send('Input.dispatchDragEvent', { type, x: x + 5, y: y + 5, data })
      }
    },
    /** Asks a new question, and waits until the room shows it. */
    async ask(text: string, tier: 'Quick' | 'Deep' | 'Single' = 'Quick'): Promise<void> {
      await newQuestion()
      await button(tier).click()
      await send(text)
      await stream.locator('.bubble').first().waitFor()
    },
    /** Waits until the shown question no longer runs. */
    answered: () => page.locator('.composer[data-state="done"]').waitFor(),
  }
}
