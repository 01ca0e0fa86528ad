/*
 * Opens a menu from its button and checks how it closes and where the focus is then. A choice or
 * Escape hands the focus back to the button, while a focus that has gone elsewhere is left there.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { Button } from './button'
import { Menu, MenuItem } from './menu'

afterEach(cleanup)

function Row({ onDelete }: { readonly onDelete: () => void }) {
  // The button serves as anchor and as open state in one: unset means closed.
  const [anchor, setAnchor] = useState<HTMLElement>()
  return (
    <>
      <Button onClick={({ currentTarget }) => setAnchor(currentTarget)}>More</Button>
      {anchor && (
        <Menu label="Actions" anchor={anchor} onClose={() => setAnchor(undefined)}>
          <MenuItem>Move</MenuItem>
          <MenuItem disabled>Remove</MenuItem>
          <MenuItem danger onClick={onDelete}>
            Delete
          </MenuItem>
        </Menu>
      )}
    </>
  )
}

// The disabled item is skipped, which leaves Move and Delete with Move focused at first. ArrowDown
// goes to (0 + 1) % 2 = 1, Delete; ArrowUp asks for place -1, also Delete. From End, ArrowDown
// wraps to Move, so nothing is deleted.
test.each([
  ['{ArrowDown}{Enter}', 1],
  ['{ArrowUp}{Enter}', 1],
  ['{End}{ArrowDown}{Enter}', 0],
  ['{End}{Escape}', 0],
])('after %s the menu is closed and its button has the focus', async (keys, deletions) => {
  const onDelete = vi.fn()
  render(<Row onDelete={onDelete} />)
  await userEvent.click(screen.getByText('More'))
  await userEvent.keyboard(keys)
  expect(onDelete).toHaveBeenCalledTimes(deletions)
  expect([screen.queryByRole('menu'), document.activeElement]).toEqual([null, screen.getByText('More')])
})

test('a press elsewhere closes the menu', async () => {
  render(<Row onDelete={vi.fn()} />)
  await userEvent.click(screen.getByText('More'))
  await userEvent.click(document.body)
  expect(screen.queryByRole('menu')).toBeNull()
})

test('a shortcut that takes the focus elsewhere closes the menu, and the focus stays there', async () => {
  render(<Row onDelete={vi.fn()} />)
  // Rendered apart from the row, the input is outside both the menu and its anchor.
  render(<input aria-label="Search" />)
  await userEvent.click(screen.getByText('More'))
  act(() => screen.getByLabelText('Search').focus())
  expect([screen.queryByRole('menu'), document.activeElement]).toEqual([
    null,
    screen.getByLabelText('Search'),
  ])
})
