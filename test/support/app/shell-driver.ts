/**
 * Drives the running window from outside, over the debugging port that `KESTRANE_E2E_DEBUG_PORT` names. The page
 * itself is an ordinary Playwright page. What the shell draws over it (message boxes, panels, the menu) stands in
 * a closed shadow root that locators cannot enter; `ShellDriver` finds it by role and name, as a screen reader does.
 */
import { chromium, type Page } from 'playwright-core'
import { PATIENCE_MS } from '../patience'

export type DrivenWindow = {
  readonly page: Page
  readonly driver: ShellDriver
}

export type ShownBox = {
  readonly message: string
  readonly detail: string
  readonly buttons: readonly string[]
}

type ShellDriver = {
  /** The newest message box; waits for one. */
  messageBox(): Promise<ShownBox>
  /** Clicks a button, a checkbox, a menu or an item of it, by its name; waits for it. */
  click(name: string): Promise<void>
  /** Replaces the text of a field; the save panel has "Save as:" and "Where:". */
  fill(name: string, text: string): Promise<void>
  /** Chooses files in the open panel; waits for one. Playwright's own way would choose copies without a path. */
  chooseFiles(paths: readonly string[]): Promise<void>
  /** Whether the shell shows something of that name now. */
  shows(name: string): Promise<boolean>
}

type Found = {
  readonly role: string
  readonly name: string
  readonly description: string
  readonly id: number
}

const DRIVEN_ROLES = new Set(['alertdialog', 'dialog', 'button', 'checkbox', 'menuitem', 'textbox', 'option'])
const LOOK_AGAIN_MS = 25

export async function driveWindow(port: number): Promise<DrivenWindow> {
  const browser = await until(() => chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => null))
  const page = await until(async () => browser.contexts()[0]?.pages()[0] ?? null)
  page.setDefaultTimeout(PATIENCE_MS)
  return { page, driver: await createShellDriver(page) }
}

async function createShellDriver(page: Page): Promise<ShellDriver> {
  const session = await page.context().newCDPSession(page)
  const choosers: number[] = []
  session.on('Page.fileChooserOpened', ({ backendNodeId }) => choosers.push(backendNodeId ?? 0))
  await session.send('Page.enable')
  await session.send('Page.setInterceptFileChooserDialog', { enabled: true })

  const look = async (): Promise<readonly Found[]> => {
    const { nodes } = await session.send('Accessibility.getFullAXTree')
    return nodes.flatMap(({ ignored, role, name, description, backendDOMNodeId: id }) =>
      ignored || id === undefined || !DRIVEN_ROLES.has(role?.value)
        ? []
        : [{ role: role?.value, name: name?.value ?? '', description: description?.value ?? '', id }],
    )
  }
  /** The middle of the newest thing of that name; null when it is not there, or gone by now. */
  const place = async (name: string) => {
    const backendNodeId = (await look()).findLast((found) => found.name === name)?.id
    if (backendNodeId === undefined) return null
    try {
      await session.send('DOM.scrollIntoViewIfNeeded', { backendNodeId })
      const { quads } = await session.send('DOM.getContentQuads', { backendNodeId })
      const [left = 0, top = 0, , , right = 0, bottom = 0] = quads[0] ?? []
      return { x: (left + right) / 2, y: (top + bottom) / 2 }
    } catch {
      return null
    }
  }
  const click = async (name: string) => {
    const { x, y } = await until(() => place(name), name)
    await page.mouse.click(x, y)
  }

  return {
    click,
    messageBox: () =>
      until(async () => {
        const found = await look()
        const at = found.findLastIndex(({ role }) => role === 'alertdialog')
        const box = found[at]
        if (box === undefined) return null
        const inside = found.slice(at).filter(({ role }) => role === 'button')
        return { message: box.name, detail: box.description, buttons: inside.map(({ name }) => name) }
      }, 'a message box'),
    async fill(name, text) {
      await click(name)
      await page.keyboard.press('ControlOrMeta+A')
      await page.keyboard.insertText(text)
    },
    async chooseFiles(paths) {
      const backendNodeId = await until(async () => choosers.shift() ?? null, 'the open panel')
      await session.send('DOM.setFileInputFiles', { files: [...paths], backendNodeId })
    },
    shows: async (name) => (await look()).some((found) => found.name === name),
  }
}

async function until<Value>(look: () => Promise<Value | null>, what = 'the window'): Promise<Value> {
  const deadline = Date.now() + PATIENCE_MS
  for (;;) {
    const found = await look()
    if (found !== null) return found
    if (Date.now() > deadline) throw new Error(`${what} did not appear`)
    await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_MS))
  }
}
