/**
 * Copies selected text as a letter can take it. By itself the browser copies the window's look along, such as white
 * letters on a dark ground.
 */
import { seenText } from './seen-text'

/** What no selection shows as selected. */
const LEFT_OUT = 'button, summary, nav, svg, .spoken, .origin, .tag, .answer-page__line'
/** Words out of an item or a cell are only words. Several of them bring what makes them a list or a table. */
const AROUND = 'ul, ol, table, thead, tbody, tr, pre, code, a, b, strong, em, s'
const KEPT_ATTRIBUTES = ['href', 'start', 'value']

export function copySelectionPlainly(): () => void {
  const onCopy = (event: ClipboardEvent) => {
    const { target, clipboardData } = event
    const selection = getSelection()
    const isInField = target instanceof Element && target.matches('input, textarea')
    if (isInField || !clipboardData || !selection || selection.isCollapsed) return
    clipboardData.setData('text/plain', seenText(String(selection)))
    clipboardData.setData('text/html', seenText(plainHtml(selection.getRangeAt(0))))
    event.preventDefault()
  }
  document.addEventListener('copy', onCopy)
  return () => document.removeEventListener('copy', onCopy)
}

function plainHtml(range: Range): string {
  const { commonAncestorContainer: common } = range
  const box = document.createElement('div')
  box.append(range.cloneContents())
  let around = common instanceof Element ? common : common.parentElement
  for (; around?.matches(AROUND); around = around.parentElement) {
    const copy = around.cloneNode()
    for (const node of [...box.childNodes]) copy.appendChild(node)
    box.append(copy)
  }
  // From the innermost out, since what holds nothing else is empty then.
  for (const element of [...box.querySelectorAll('*')].reverse()) {
    const isEmpty = element.textContent === '' && !element.matches('br, hr, th, td')
    const isLeftOut = element.matches(LEFT_OUT)
    const before = element.previousSibling
    // The blank before a cite would stand before the full stop behind it.
    if (isLeftOut && before instanceof Text) before.data = before.data.trimEnd()
    if (isEmpty || isLeftOut) element.remove()
    for (const { name, value } of [...element.attributes]) {
      // A link within the window leads nowhere else.
      if (!KEPT_ATTRIBUTES.includes(name) || value.startsWith('#')) element.removeAttribute(name)
    }
  }
  return box.innerHTML.replaceAll('\n', '<br>')
}
