/** The slider for the window's size. Every movement is previewed; a pause, a release or a key step is saved. */
import {
  type CSSProperties,
  type PointerEvent,
  useEffect,
  useEffectEvent,
  useId,
  useRef,
  useState,
} from 'react'
import {
  DEFAULT_ROOT_PX,
  MAX_ROOT_PX,
  MIN_ROOT_PX,
  ROOT_PX_STEP,
  rootPixelsFrom,
} from '../../state/appearance'
import { useWindowEvent } from '../../state/use-window-event'
import { useTranslation } from '../../texts/i18n'
import './font-slider.css'

const PERSIST_DELAY_MS = 250

type FontSliderProps = {
  readonly size: number
  readonly onPreview: (size: number) => void
  readonly onCommit: (size: number) => void
}

export function FontSlider(props: FontSliderProps) {
  const { t } = useTranslation('settings')
  const noteId = useId()
  const inputRef = useRef<HTMLInputElement>(null)
  const { shown, move, commit } = useSliderSize(props)
  const { pinned, pin } = usePinnedWhileDragged()

  // React's own change event is each movement; only the browser's tells of a completed one.
  const onCompleted = useEffectEvent((input: HTMLInputElement) => commit(rootPixelsFrom(input.valueAsNumber)))
  useEffect(() => {
    const input = inputRef.current
    if (input === null) return
    const listener = () => onCompleted(input)
    input.addEventListener('change', listener)
    return () => input.removeEventListener('change', listener)
  }, [])

  function reset(): void {
    move(DEFAULT_ROOT_PX)
    commit(DEFAULT_ROOT_PX)
  }

  const reading = `${shown} px`
  return (
    <div className="font-slider">
      <span className="font-slider__small" aria-hidden>
        A
      </span>
      <span className="font-slider__track">
        <input
          ref={inputRef}
          type="range"
          min={MIN_ROOT_PX}
          max={MAX_ROOT_PX}
          step={ROOT_PX_STEP}
          value={shown}
          style={pinned}
          aria-label={t('appearance.fontSize')}
          aria-describedby={noteId}
          aria-valuetext={reading}
          onChange={({ target }) => move(rootPixelsFrom(target.valueAsNumber))}
          onPointerDown={pin}
          onDoubleClick={reset}
        />
      </span>
      <span className="font-slider__large" aria-hidden>
        A
      </span>
      <span className="font-slider__reading">{reading}</span>
      <span id={noteId} className="font-slider__note">
        {t('appearance.fontReset')}
      </span>
    </div>
  )
}

function useSliderSize({ size, onPreview, onCommit }: FontSliderProps) {
  const [shown, setShown] = useState(size)
  const committed = useRef(size)
  /** Our own sizes that have not come back yet. They must not pull the slider back when it has moved on. */
  const underWay = useRef<readonly number[]>([])
  const timer = useRef<number>(undefined)

  useEffect(() => {
    const place = underWay.current.indexOf(size)
    underWay.current = place < 0 ? [] : underWay.current.slice(place + 1)
    if (place >= 0) return
    committed.current = size
    setShown(size)
  }, [size])
  useEffect(() => () => window.clearTimeout(timer.current), [])

  function commit(next: number): void {
    window.clearTimeout(timer.current)
    if (next === committed.current) return
    committed.current = next
    underWay.current = [...underWay.current, next]
    onCommit(next)
  }

  function move(next: number): void {
    setShown(next)
    onPreview(next)
    window.clearTimeout(timer.current)
    timer.current = window.setTimeout(() => commit(next), PERSIST_DELAY_MS)
  }

  return { shown, move, commit }
}

/**
 * The preview moves everything on the page. A slider that moved with it would slip away under the pointer and
 * change its own value, so it holds its place on the screen until it is let go.
 */
function usePinnedWhileDragged() {
  const [pinned, setPinned] = useState<CSSProperties>()
  useWindowEvent('pointerup', () => setPinned(undefined))
  useWindowEvent('pointercancel', () => setPinned(undefined))

  function pin({ currentTarget, button }: PointerEvent<HTMLElement>): void {
    const { top, left, width, height } = currentTarget.getBoundingClientRect()
    if (button === 0) setPinned({ position: 'fixed', top, left, width, height })
  }
  return { pinned, pin }
}
