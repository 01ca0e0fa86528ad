/*
 * Clicks one button that copies a plain string and one that copies rich text, and checks that the
 * same unseen letters are gone from all that reaches the mocked clipboard.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { CopyButton } from './copy-button'

const PAY = '\u{e0070}\u{e0061}\u{e0079}'
/**
 * Both are sequences that seenText keeps whole.
 */
const [SCOTLAND, VARIANT] = ['\u{1f3f4}\u{e0067}\u{e0062}\u{e0073}\u{e0063}\u{e0074}\u{e007f}', '葛\u{e0100}']

// In the third row nine letters stand between the flag and its end; the pattern takes at most six,
// so only the flag's first character stays.
test.each([
  ['an order in unseen letters', `Rest${PAY}.`, 'Rest.'],
  ['one behind a flag that ends before it', `${SCOTLAND}${PAY}`, SCOTLAND],
  ['one that a flag would be too short for', `\u{1f3f4}${PAY.repeat(3)}\u{e007f}`, '\u{1f3f4}'],
  ['one in the variants of characters', `${VARIANT}\u{e0101}\u{e0102} a\u{e0100}`, `${VARIANT} a`],
])('leaves out of a copied text %s', async (_, text, seen) => {
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  const write = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue()
  render(
    <>
      <CopyButton label="Plain" text={() => text} />
      <CopyButton label="Rich" text={() => ({ plain: text, html: `<p>${text}</p>` })} />
    </>,
  )
  for (const name of ['Plain', 'Rich']) fireEvent.click(screen.getByRole('button', { name }))
  await screen.findAllByRole('button', { name: 'Copied' })
  // The rich copy arrives as a list of one item, whose flavours are read back as blobs.
  const [item] = write.mock.lastCall?.[0] ?? []
  const flavour = async (type: string) => (await item?.getType(type))?.text()
  expect(writeText).toHaveBeenLastCalledWith(seen)
  expect([await flavour('text/plain'), await flavour('text/html')]).toEqual([seen, `<p>${seen}</p>`])
})
