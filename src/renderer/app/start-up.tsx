/** What the window does once, after its first render: it takes the stored appearance and tells how long it took. */
import { useEffect } from 'react'
import type { IpcInputs } from '../../shared/ipc/inputs'
import { restoreAppearance } from '../state/appearance'
import { invoke } from '../state/bridge'
import { useChatList } from '../state/chat-list'

/** A component that draws nothing, so that a change of the list does not render the whole frame again. */
export function StartUp() {
  const { loaded } = useChatList()

  useEffect(() => {
    markRenderer('renderer.dom_ready')
    restoreAppearance().catch(() => {
      // The page works as it is; the settings page reports it when the settings cannot be reached.
    })
  }, [])

  useEffect(() => {
    if (!loaded) return
    const frame = requestAnimationFrame(() => markRenderer('renderer.first_list_painted'))
    return () => cancelAnimationFrame(frame)
  }, [loaded])

  return null
}

function markRenderer(name: IpcInputs['perf.mark']['name']): void {
  const { startTime } = performance.mark(name)
  invoke('perf.mark', { name, at: performance.timeOrigin + startTime }).catch(() => {
    // A lost measurement is nothing to the user.
  })
}
