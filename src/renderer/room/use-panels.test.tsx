import { act, renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { useChatPanels } from './use-panels'

test('a drawer stays when the window gets wide, and is not laid over the text again', () => {
  const { result, rerender } = renderHook((narrow: boolean) => useChatPanels(narrow, 1), {
    initialProps: true,
  })
  act(() => result.current.toggle())
  const shownIn = (narrow: boolean) => {
    rerender(narrow)
    return result.current.shown
  }
  expect([true, false, true, false].map(shownIn)).toEqual([true, true, false, true])
})
