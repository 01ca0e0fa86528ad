/** Drives the typewriter of one version. Each tick that shows something renders the caller, and nothing else. */
import { useEffect, useEffectEvent, useReducer, useSyncExternalStore } from 'react'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { lastVersionWindow } from '../../../shared/rules/timing-windows'
import { reducedMotion } from '../../controls/behaviour/reduced-motion'
import { faultsOfSeat } from '../model/told-of-drafts'
import { isDraftRead } from '../model/verdict'
import type { StreamTarget } from './draft-target'
import { revealKey, revealOf, setReveal } from './frame-store'
import { alignReveal, backlogOf, type DraftReveal, nextReveal, REVEAL_TICK_MS, targetText } from './reveal'

type Typing = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly target: StreamTarget | undefined
  readonly live: boolean
  readonly finishing: boolean
  /** Called when a finishing reveal has caught up. */
  readonly onDone: (() => void) | undefined
}

export function useReveal({ view, version, target, live, finishing, onDone }: Typing): DraftReveal {
  const { questionVersion } = version.snapshot
  const key = revealKey(view.questionId, questionVersion)
  const stored = revealOf(key)
  const isVisible = useSyncExternalStore(onVisibility, () => document.visibilityState === 'visible')
  const drawn =
    stored === undefined
      ? openingReveal(version, target, live)
      : retargeted(live && !stored.live ? { ...stored, live } : stored, openingReveal(version, target, live))
  // After a stop a draft is read too, but not the text that the checks have made of it.
  const isDraft = live || (target !== undefined && isDraftRead(view, version, target.slot))
  const reveal = isDraft && isVisible ? asSeen(drawn, version, target) : drawn
  // Stored while rendering, so that no paint shows an old count over a new text. A second render changes nothing.
  if (reveal !== stored) setReveal(key, reveal)

  const [, render] = useReducer((count: number) => count + 1, 0)
  const reportDone = useEffectEvent(() => onDone?.())
  const sinceOpening = useEffectEvent(() => {
    const openedAt = lastVersionWindow(view.timing, questionVersion)?.startedAt ?? view.run.startedAt
    return openedAt === null ? null : Date.now() - openedAt
  })

  // New frames must not restart the timer: coming faster than it ticks, they would hold the typing up.
  const behind = backlogOf(reveal) > 0
  useEffect(() => {
    if (!behind) {
      if (finishing) reportDone()
      return
    }
    const reduced = reducedMotion()
    const timer = setInterval(() => {
      const before = revealOf(key)
      if (before === undefined) return
      const next = nextReveal(before, Date.now(), finishing, reduced)
      if (next.shown === before.shown) return
      const firstCharMs = before.firstCharMs ?? (before.shown === 0 ? sinceOpening() : null)
      setReveal(key, { ...next, firstCharMs })
      render()
    }, REVEAL_TICK_MS)
    return () => clearInterval(timer)
  }, [key, behind, finishing])

  return reveal
}

function onVisibility(listener: () => void): () => void {
  document.addEventListener('visibilitychange', listener)
  return () => document.removeEventListener('visibilitychange', listener)
}

function asSeen(reveal: DraftReveal, version: VersionState, target: StreamTarget | undefined): DraftReveal {
  if (target === undefined || reveal.shown === 0) return reveal
  const warnings = faultsOfSeat[target.slot](version).map(({ news }) => news)
  const isKnown = warnings.every((warning) => reveal.warnings.includes(warning))
  if (isKnown && reveal.seen.includes(target.slot)) return reveal
  return {
    ...reveal,
    seen: [...new Set([...reveal.seen, target.slot])],
    warnings: [...new Set([...reveal.warnings, ...warnings])],
  }
}

/** What the seat wrote before anybody looked is shown at once; only the rest is typed. */
function openingReveal(version: VersionState, target: StreamTarget | undefined, live: boolean): DraftReveal {
  const text = targetText(target?.summary)
  const written = !live || target?.landed ? text : targetText(target && version.summaryStreams?.[target.slot])
  return {
    shown: text.startsWith(written) ? written.length : 0,
    text,
    arrivals: [],
    firstCharMs: null,
    live,
    seen: [],
    warnings: [],
  }
}

/** When a text takes the place of another, what it has by then is shown at once, as if the reader had just come. */
function retargeted(reveal: DraftReveal, { text, shown, live }: DraftReveal): DraftReveal {
  if (text === reveal.text) return reveal
  const aligned = alignReveal(reveal, text)
  const isReplaced = !live || aligned.shown < reveal.shown
  return isReplaced ? { ...aligned, shown: Math.max(aligned.shown, shown) } : aligned
}
