/** Checks on an element of the running window. Each looks again until it holds. */
import type { Locator } from 'playwright-core'
import { expect } from 'vitest'

type Look<Value> = (element: Locator) => ReturnType<typeof expect.poll<Value>>

export const textOf: Look<string> = (element) => expect.poll(() => element.innerText())

export const entryIn: Look<string> = (field) => expect.poll(() => field.inputValue())

export const hasFocus: Look<boolean> = (element) =>
  expect.poll(() => element.evaluate((each) => each === document.activeElement))

export const countOf: Look<number> = (elements) => expect.poll(() => elements.count())

export const isDisabled: Look<boolean> = (control) => expect.poll(() => control.isDisabled())
