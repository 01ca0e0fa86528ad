/*
 * Draws a reply once for each length it can be typed to, and compares every stage with the
 * finished page. The text on screen must be a beginning of the final text at each step, which
 * fails if a mark shows and later vanishes, or if words turn out otherwise when the rest comes.
 */
import { render } from '@testing-library/react'
import { expect, it } from 'vitest'
import '../../texts/i18n'
import { SummaryText } from '../prose/summary-text'
import { typedText } from './unfinished'

/**
 * Stars that are marks stand beside stars that are meant, as in 2 * 3 and P*r*(1+r), and the link
 * target has brackets of its own. In this template `\\*` is one backslash and a star.
 */
const REPLY = `Take the **night train**. It's *cheaper* than flying, see [the timetable](https://rail.example/night_(fast)) [S1].

## What it costs & where

| Class | Price | Note |
|:--|--:|---|
| Seat | 39 € | no \`bed\` |
| Couchette | 69 € | **four** in a room |

1. Book early, since
   - the ~~blue~~ berths go first
   - 2 * 3 \\* 1 = 6 places are kept
2. Bring a lock [S12].

> Dear [Name],
>
> **may** I change the date?

\`\`\`py
price = 39 ** 2  # not **bold**

print(price)
\`\`\`

- [ ] Call them
- [x] Pack

**最后：**带上护照。<br />Call 5 days before; P*r*(1+r) is the rate.

---
*Good luck!*`

/** A star alone may be meant: as a footnote's, or to multiply. */
const RAW_MARK = /\*\*|(?<![Pr])\*\S|[~`|#<>\\]|\]\(|\[S/

/**
 * Elements are removed from a copy, since the page itself is still React's to update.
 */
function textWithout(left: string, page: Element): string {
  const copy = page.cloneNode(true) as Element
  for (const element of copy.querySelectorAll(left)) element.remove()
  return copy.textContent
}

/**
 * White space is left out, as blanks at the edge of a block come and go while it grows.
 */
const visible = (page: Element) => textWithout('button', page).replace(/\s/g, '')

it.each([
  ['that has arrived whole', (length: number) => typedText(REPLY, length)],
  ['that has arrived no further', (length: number) => typedText(REPLY.slice(0, length))],
])('a reply %s never shows a raw mark, and keeps its finished blocks as they are', (_, textAt) => {
  const page = render(null)
  const draw = (lead: string) => page.rerender(<SummaryText summary={{ lead, points: [] }} />)
  draw(REPLY)
  const whole = visible(page.container)
  // Takes the finished reply off the page, so that the first letter is drawn into new elements.
  page.rerender(<i />)

  let finished: Element[] = []
  let shown = ''
  for (let length = 1; length <= REPLY.length; length += 1) {
    // Models write these two in one piece. What is in brackets at the end of a reply is no link.
    if (REPLY.startsWith('](', length - 1)) continue
    draw(textAt(length))
    const at = JSON.stringify(REPLY.slice(Math.max(0, length - 30), length))
    // Stars and signs inside a code block are its content and may show.
    expect(textWithout('.code-block', page.container), at).not.toMatch(RAW_MARK)

    const blocks = [...(page.container.querySelector('.chat-prose')?.children ?? [])]
    expect(blocks.slice(0, finished.length), at).toEqual(finished)
    // The last block may still change with the next letter, so it is not held to what it was.
    finished = blocks.slice(0, -1)

    const now = visible(page.container)
    expect(whole.startsWith(now), `${at} shows ${now.slice(-30)}`).toBe(true)
    // Standing still is allowed, as when a mark or a table row is held back, but nothing shown may
    // be taken away.
    expect(now.length, at).toBeGreaterThanOrEqual(shown.length)
    shown = now
  }
  draw(REPLY)
  expect(visible(page.container)).toBe(whole)
})

it('types names and paths as they will stand', () => {
  // The backslash before the closing stars belongs to the path and must not keep the bold from
  // ending.
  const reply = String.raw`Put __init__.py into **C:\new\_lib\** or \\nas\_lib, not *here*.`
  const page = render(null)
  const read = (lead: string) => {
    page.rerender(<SummaryText summary={{ lead, points: [] }} />)
    return page.container.textContent
  }
  const whole = read(reply)
  for (let length = 1; length <= reply.length; length += 1) {
    const now = read(typedText(reply, length))
    // White space counts here, unlike in the test above.
    expect(whole.startsWith(now), now).toBe(true)
  }
})
