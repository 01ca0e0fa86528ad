/** Loads an address into a page and waits until it has loaded. */
import type { Unsubscribe } from '../../shell'
import type { Session } from '../browser/protocol'

type LoadPorts = {
  /** Around the time in which the page's document may be replaced. */
  began(): void
  committed(): void
  onClosed(listener: () => void): Unsubscribe
}

export async function loadPage(page: Session, url: string, ports: LoadPorts): Promise<void> {
  // The news of the load can come together with the answer to the command.
  const loaded = new Set<string>()
  let look = () => {}
  let fail = (_: Error) => {}
  const stopListening = page.on('Page.lifecycleEvent', ({ name, loaderId }) => {
    if (name === 'load') loaded.add(loaderId)
    look()
  })
  const stopWatching = ports.onClosed(() => fail(new Error(`The window closed while loading '${url}'`)))
  try {
    ports.began()
    const { loaderId, errorText } = await page.send('Page.navigate', { url }).finally(ports.committed)
    if (errorText !== undefined) throw new Error(`${errorText} loading '${url}'`)
    // Without a loader only the fragment changed.
    if (loaderId === undefined) return
    await new Promise<void>((resolve, reject) => {
      look = () => {
        if (loaded.has(loaderId)) resolve()
      }
      fail = reject
      look()
    })
    // There is nothing to go back to: the window began with an empty page.
    page.tell('Page.resetNavigationHistory')
  } finally {
    stopListening()
    stopWatching()
  }
}
