/**
 * A control that goes away by its own click takes the keyboard's focus with it, and the next Tab would begin at the
 * window's top. Here the focus moves on to what the control's region names as its home: of several elements that fit
 * the selector in `data-focus-home`, the one that stands nearest to where the control stood. An Enter that is still held
 * down must not press that too.
 */
type LastFocus = { readonly element: Element; readonly region: HTMLElement; readonly top: number }

export function rescueFocus(): () => void {
  let last: LastFocus | null = null

  const note = () => {
    const element = document.activeElement
    const region = element?.closest<HTMLElement>('[data-focus-home]')
    if (element && region) last = { element, region, top: topOf(element) }
    // A dialog gives the focus back, so what had it before counts on.
    else if (element === document.body) last = null
  }
  const look = () => {
    if (last === null || last.element.isConnected || document.activeElement !== document.body) return
    const { region, top } = last
    last = null
    const homes = [...region.querySelectorAll<HTMLElement>(region.dataset['focusHome'] ?? '')]
    const distance = (home: HTMLElement) => Math.abs(topOf(home) - top)
    homes.sort((a, b) => distance(a) - distance(b))[0]?.focus({ preventScroll: true })
  }

  const pressOnce = (event: KeyboardEvent) => {
    // With Shift it writes lines.
    if (event.key !== 'Enter' || !event.repeat || event.shiftKey) return
    event.preventDefault()
    event.stopPropagation()
  }

  const observer = new MutationObserver(look)
  observer.observe(document.body, { childList: true, subtree: true })
  document.addEventListener('focusin', note)
  document.addEventListener('click', note, true)
  document.addEventListener('keydown', pressOnce, true)
  return () => {
    observer.disconnect()
    document.removeEventListener('focusin', note)
    document.removeEventListener('click', note, true)
    document.removeEventListener('keydown', pressOnce, true)
  }
}

function topOf(element: Element): number {
  return element.getBoundingClientRect().top
}
