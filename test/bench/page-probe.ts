/**
 * Measures inside the real page: which components React renders, how long the page's thread is held, and when a
 * key or an answer is on screen. `installProbe` is sent to the page as text, so it may use nothing around it.
 */

/** What happened since the last `reset`. */
export type Probed = {
  longTasks: number
  /** The longest time for which a timer of the page had to wait. */
  longestHoldMs: number
  /** Components rendered, by where they stand. `ticking` are the typed text and the clocks. */
  renders: { earlier: number; ticking: number; other: number }
  /** From each key going down until the page that shows it is laid out, ready for the next frame. */
  keyMs: number[]
}

export type Probe = {
  reset(): void
  read(): Probed
  /** The time from the last click until the next finished answer was painted. */
  clickToAnswer(): Promise<number>
}

/** The part of React's tree of work that its inspection hook hands out. */
type Fiber = {
  readonly type: unknown
  readonly flags: number
  readonly stateNode: unknown
  readonly child: Fiber | null
  readonly sibling: Fiber | null
  readonly alternate: Fiber | null
}

/** Must run before the page's own script, which looks for the hook once. */
export function installProbe(): void {
  const PERFORMED_WORK = 1
  const fresh = (): Probed => ({
    longTasks: 0,
    longestHoldMs: 0,
    renders: { earlier: 0, ticking: 0, other: 0 },
    keyMs: [],
  })
  let probed = fresh()

  const elementOf = (fiber: Fiber | null): Element | null =>
    fiber && (fiber.stateNode instanceof Element ? fiber.stateNode : elementOf(fiber.child))

  /** Goes down only where the commit made new work; a subtree that was skipped keeps its old flags. */
  function countRenders(fiber: Fiber, cards: readonly Element[], inEarlier: boolean): void {
    if (typeof fiber.type === 'function' && fiber.flags & PERFORMED_WORK) {
      // A clock whose line is not due yet draws nothing.
      const ticks =
        fiber.child === null || elementOf(fiber)?.matches('.chat-stream-text, .chat-stream-text *, time')
      probed.renders[inEarlier ? 'earlier' : ticks ? 'ticking' : 'other'] += 1
    }
    if (fiber.child === fiber.alternate?.child) return
    const within = inEarlier || cards.some((card) => card === fiber.stateNode)
    for (let child = fiber.child; child !== null; child = child.sibling) countRenders(child, cards, within)
  }

  const afterFrame = (then: () => void) => requestAnimationFrame(() => setTimeout(then))
  let onCommit = () => {}
  let clickToAnswer = Promise.resolve(Number.NaN)
  const timeAnswer = ({ timeStamp }: Event) => {
    const shownBefore = document.querySelector('.chat-answer__foot, .answer-page__foot')
    clickToAnswer = new Promise((resolve) => {
      onCommit = () => {
        const shown = document.querySelector('.chat-answer__foot, .answer-page__foot')
        if (shown === null || shown === shownBefore) return
        onCommit = () => {}
        afterFrame(() => resolve(performance.now() - timeStamp))
      }
    })
  }
  addEventListener('click', timeAnswer, { capture: true })

  Reflect.set(globalThis, '__REACT_DEVTOOLS_GLOBAL_HOOK__', {
    supportsFiber: true,
    inject: () => 1,
    onCommitFiberRoot(_renderer: number, root: { readonly current: Fiber }) {
      countRenders(root.current, [...document.querySelectorAll('.chat-answer')].slice(0, -1), false)
      onCommit()
    },
  })

  new PerformanceObserver((tasks) => {
    probed.longTasks += tasks.getEntries().length
  }).observe({ type: 'longtask' })

  let lastBeat = performance.now()
  setInterval(() => {
    probed.longestHoldMs = Math.max(probed.longestHoldMs, performance.now() - lastBeat)
    lastBeat = performance.now()
  }, 4)

  let keyDownAt = 0
  addEventListener('keydown', ({ timeStamp }) => {
    keyDownAt = timeStamp
  })
  // The window hears of the input last, after React has rendered it; measuring the page forces its layout.
  addEventListener('input', () => {
    document.body.getBoundingClientRect()
    probed.keyMs.push(performance.now() - keyDownAt)
  })

  const probe: Probe = {
    reset() {
      probed = fresh()
    },
    read: () => probed,
    clickToAnswer: () => clickToAnswer,
  }
  Reflect.set(globalThis, 'probe', probe)
}
