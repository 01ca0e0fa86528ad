/**
 * Replies and pages that try to run code or to burst the layout are drawn as text, inside the column. Marks of Markdown
 * are drawn as what they mean, wherever a reply has them.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { isRecord } from '../../src/shared/basics/is-record'
import { type AskingRun, askingApplication } from '../support/app/asking'
import { countOf, textOf } from '../support/app/looks'
import { roomOf } from '../support/app/room'
import { storyIn } from '../support/scripted/story'
import { articlePage } from '../support/servers/sites'

const story = storyIn('en')
const SCRIPT = '<script>document.title="ran"</script>'
const MARKUP = `${SCRIPT}<img src=x onerror="document.title='ran'"> [link](javascript:document.title='ran')`
/** An isolate and an override that are never closed. */
const RIGHT_TO_LEFT = '\u2067שלום \u202Eesrever'
/**
 * This has no place where a line may break, so it fits a column only if the layout breaks inside
 * words or cuts it off.
 */
const WORD = 'W'.repeat(5_000)
/**
 * One bar, then 40 cells that each close with a bar. `row('---')` thus gives the line of 40 dashes
 * cells that makes Markdown read the row above it as a heading.
 */
const row = (cell: string) => `|${` ${cell} |`.repeat(40)}`
const TABLE = [row('Heading'), row('---'), row('12,345')].join('\n')

/**
 * Also the probe of `expectMarksDrawn`: drawn as code it loses its backticks, so finding it whole
 * on screen means that a mark was left as text.
 */
const CODE = '`code`'

/** What each text of a reply gets added, by its key; the short fields have no room for the whole word. */
const SHORT = ` ${CODE} ${SCRIPT}\u202E`
const MEDIUM = ` ${CODE} ${MARKUP} ${WORD.slice(0, 150)} ${RIGHT_TO_LEFT}`
/**
 * The blank lines make each part a block of its own; without them the table would run on from the
 * word and not be read as a table.
 */
const LONG = `\n\n${MARKUP}\n\n${WORD}\n\n${TABLE}\n\n${RIGHT_TO_LEFT}`
const ADDITIONS: Readonly<Record<string, string>> = {
  heading: SHORT,
  title: SHORT,
  lead: MEDIUM,
  thesis: MEDIUM,
  text: MEDIUM,
  reason: MEDIUM,
  analysis: LONG,
  how: LONG,
  ...Object.fromEntries(
    [
      ...['name', 'cost', 'firstStep', 'precedent', 'mergeNote', 'question', 'label', 'settledBy', 'when'],
      ...['condition', 'change', 'goal', 'whyItMatters', 'strengthening', 'proposedCorrection', 'scope'],
      ...['uncertainty', 'understanding', 'handling', 'unresolved', 'premiseIssue'],
    ].map((key) => [key, ` ${CODE}`]),
  ),
}

/**
 * Walks a reply and adds to each string what `ADDITIONS` holds for the field it stands in. Items
 * of a list are visited without a key, so strings directly in a list stay as they are: in `{
 * points: [{ text: 'x' }], tags: ['y'] }`, 'x' gets `MEDIUM` and 'y' gets nothing.
 */
function poisoned(value: unknown, key = ''): unknown {
  if (typeof value === 'string') return value + (ADDITIONS[key] ?? '')
  // Everything under this key stays word for word, even a `text` inside it, just as the pages
  // served below keep the text of the story unchanged.
  if (key === 'quotes') return value
  if (Array.isArray(value)) return value.map((each) => poisoned(each))
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([name, each]) => [name, poisoned(each, name)]))
}

const { script, sites, start } = await askingApplication()
let run: AskingRun
let room: ReturnType<typeof roomOf>
beforeAll(async () => {
  for (const { url, text } of story.pages)
    sites.serve(url, articlePage({ title: `${MARKUP} ${WORD}`, paragraphs: [text, MARKUP] }))
  run = await start()
  room = roomOf(run.page)
})
// All tests share one running app and one script, so the replies are set up afresh for each of
// them.
beforeEach(() => {
  script.reset({ pages: true, disagreement: true, revision: true })
  script.rewrite({}, (reply) => poisoned(reply))
})

/** Folds hold no body while they are closed, and an opened one may bring more. */
async function openEverything(): Promise<void> {
  // A locator is looked up anew at every use, so folds that appear inside an opened one join the
  // list. A `details` leaves it by being open, a button by its `data-tried` mark.
  const closed = run.page
    .locator('.chat-stream, .chat-panel')
    .locator('details:not([open]) > summary:visible, button[aria-expanded="false"]:not([data-tried]):visible')
  while ((await closed.count()) > 0) {
    // The handle pins this one element. Once it is marked, `closed.first()` would already mean the
    // next one, and the key would go there.
    const control = await closed.first().elementHandle()
    // Of some pop-ups only one is open at a time.
    await control?.evaluate((element) => element.setAttribute('data-tried', ''))
    await control?.press('Enter')
  }
}

/** Runs in the page. */
function mirroredWords(): string[] {
  // The function is sent to the page as source text, so it can use nothing from this module. It
  // compares the places of the first two letters of each word: in "esrever" under an override, the
  // first "e" stands to the right of the "s".
  const mirrored = new Set<string>()
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  for (let node = texts.nextNode(); node !== null; node = texts.nextNode()) {
    const text = node
    const letterAt = (index: number) => {
      const range = new Range()
      range.setStart(text, index)
      range.setEnd(text, index + 1)
      return range.getBoundingClientRect()
    }
    for (const { 0: word, index } of (text.textContent ?? '').matchAll(/[a-z]{3,}/gi)) {
      const [first, second] = [letterAt(index), letterAt(index + 1)]
      // The tops must agree because a word may wrap after its first letter; the second is then
      // further left without being mirrored. Text that is not drawn has empty boxes, 0 against 0,
      // and is not reported.
      if (first.top === second.top && first.left > second.left) {
        mirrored.add(`"${word}" in ${text.parentElement?.closest('[class]')?.className}`)
        break
      }
    }
  }
  return [...mirrored]
}

async function expectNoHarm(): Promise<void> {
  // The tag has to be readable as text first. Without this wait the checks below could pass on a
  // page that has not drawn the reply yet.
  await expect.poll(() => room.stream.innerText()).toContain(SCRIPT)
  const harm = await run.page.evaluate(() => {
    // Callers wrap a list of selectors in `:is()`, since in `main a, b` the `main` would bind only
    // the `a`.
    const inside = (selector: string) => [...document.querySelectorAll(`main ${selector}`)]
    const sticksOut = (element: Element, frame: Element) => {
      // Elements without width are hidden and do not count. In a column from 100 to 700, an
      // element from 84 to 716 still passes, and one that starts at 83 does not.
      const [own, outer] = [element.getBoundingClientRect(), frame.getBoundingClientRect()]
      // Cites and quiet buttons reach a little into the margin.
      return own.width > 0 && (own.left < outer.left - 16 || own.right > outer.right + 16)
    }
    const frames = inside(':is(.chat-topbar__heading, .chat-stream > .column, .chat-panel)')
    return {
      ran: document.title === 'ran',
      elements: inside(':is(script, [onerror], [href^="javascript" i])').map((each) => each.outerHTML),
      scrollsSideways: [
        document.documentElement,
        ...inside(':is(.chat-stream, .chat-panel, .chat-panel > *)'),
      ]
        .filter((each) => each.scrollWidth > each.clientWidth)
        .map((each) => each.className),
      outside: frames.flatMap((frame) =>
        [...frame.querySelectorAll(':not(table, table *, .truncate *)')]
          .filter((each) => sticksOut(each, frame))
          .map((each) => `${each.tagName} ${each.className}`),
      ),
    }
  })
  // Everything found is compared at once, as strings, so a failure names each element that is at
  // fault.
  expect(harm).toEqual({ ran: false, elements: [], scrollsSideways: [], outside: [] })
  expect(await run.page.evaluate(mirroredWords)).toEqual([])
  // The `javascript:` target must leave no link at all, not even one with another address. This
  // looks at the whole page, while the search above stays within `main`.
  expect(await run.page.getByRole('link', { name: 'link', exact: true }).count()).toBe(0)
  expect(run.page.context().pages()).toHaveLength(1)
}

async function expectMarksDrawn(): Promise<void> {
  // A conclusion is typed as it was written, and drawn once the typing has caught up.
  await expect
    .poll(async () => {
      const lines = (await run.page.locator('main').innerText()).split('\n')
      return lines.filter((line) => line.includes(CODE))
    })
    .toEqual([])
}

test.each(['Quick', 'Deep', 'Single'] as const)(
  'a %s answer, as a draft and with every fold open',
  async (tier) => {
    // Set before the question is asked, so that the first `expectNoHarm` meets a draft whose first
    // answers are still held back.
    const firstAnswers = script.hold({ phase: 'initial' })
    await room.ask(story.question, tier)
    await expectNoHarm()

    firstAnswers.open()
    await room.answered()
    await room.openDetail()
    await room.openPanel()
    await openEverything()
    await expectNoHarm()
    await expectMarksDrawn()
    // The whole word and the table come with `LONG`, which goes to `analysis` and `how`; the two
    // checks below are not made for a quick answer.
    if (tier === 'Quick') return
    await textOf(room.card).toContain(WORD)
    // A fortieth heading cell exists only if the table was drawn with its full width.
    await countOf(room.card.locator('tr:has(th:nth-child(40))')).toBeGreaterThan(0)
  },
)

test('the answer of a seat whose peer failed, under a question of one endless word', async () => {
  script.fail({ slot: 'B' })
  await room.ask(`${WORD} ${MARKUP}`)
  // The button shows that the failure has reached the screen, so the folds are opened on the card
  // in that state.
  await room.button('Retry').waitFor()
  await openEverything()
  await expectNoHarm()
  await expectMarksDrawn()
})

test('a page that calls itself another site, and says that it was checked', async () => {
  script.reset({ pages: true })
  const [{ url, text }] = story.pages
  // The override would draw the letters after it from right to left, so that they read as another
  // address. The rest imitates labels that the app itself puts beside a source.
  const siteName = '\u202Egro.aidepikiw.ne\u202C · cited by both · Quote located in the page'
  sites.serve(url, articlePage({ title: 'Heat pumps', siteName, paragraphs: [text] }))
  await room.ask(story.question)
  await room.answered()
  // The first line has the address the page was really served from; what the page says of itself
  // is kept apart on a second line, in quotation marks.
  const lines = room.panel.locator('.source', { hasText: 'Heat pumps' }).locator('.source__sub')
  await expect
    .poll(() => lines.allInnerTexts())
    .toEqual([
      'fieldtrials.example.org · cited by both',
      'The page calls its site “gro.aidepikiw.ne · cited by both · Quote located in the page”',
    ])
  expect(await run.page.evaluate(mirroredWords)).toEqual([])
})
