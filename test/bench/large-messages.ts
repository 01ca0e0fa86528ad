/** How long a large push and a very large answer hold up the main process and the page. */
import { randomBytes } from 'node:crypto'
import { startShell } from '../support/shell/driven-shell'
import { measuredOnce } from './measured'
import { median, type Row } from './rows'

/**
 * Starts a shell with a small page script and times messages that go to the page and come back. A
 * `view` push is answered with `done` at once, while `ask` makes the page fetch the pictures first
 * and then report its own longest hold. All rounds share `tellDone`, so they must run one after
 * another, as `repeated` makes them.
 */
const ROUNDS = 9

/** Tells when a push has come, and for an answer the longest time in which the page did nothing else. */
const PAGE = `
  kestrane.on('view', () => kestrane.invoke('done', 0))
  kestrane.on('ask', async () => {
    let last = performance.now()
    let longest = 0
    const tick = () => {
      longest = Math.max(longest, performance.now() - last)
      last = performance.now()
    }
    const timer = setInterval(tick)
    await kestrane.invoke('pictures')
    tick()
    clearInterval(timer)
    kestrane.invoke('done', longest)
  })`

export async function largeMessageRows(): Promise<Row[]> {
  const sentence = 'Both models "agree" on this point, and the page that they cite says so too.\n'
  // 76 characters, six times, in 1,000 items: 456,000 characters before the ids and keys.
  const view = Array.from({ length: 1_000 }, (_, id) => ({ id, text: sentence.repeat(6) }))
  // Base64 turns 3,000,000 bytes into 4,000,000 characters, so five pictures make the 20 MB.
  const pictures = Array.from({ length: 5 }, () => ({ data: randomBytes(3_000_000).toString('base64') }))

  // The `done` handler is registered once, so it calls through this variable, which each round
  // points at its own promise.
  let tellDone = (_pageHeld: number) => {}
  const { window, stop } = await startShell({ script: PAGE }, (shell) => {
    shell.ipc.handle('pictures', () => pictures)
    shell.ipc.handle('done', (_, longest) => tellDone(Number(longest)))
  })

  const round = async (channel: string, payload: unknown) => {
    // Must stand before the send, or a quick `done` would reach the resolver of the round before.
    const done = new Promise<number>((resolve) => {
      tellDone = resolve
    })
    const { took, held } = await measuredOnce(() => {
      window.send(channel, payload)
      return done
    })
    // `done` has settled by now, so this only picks up the page's figure.
    return { loop: held, page: await done, whole: took }
  }

  try {
    const pushes = await repeated(() => round('view', view))
    const answers = await repeated(() => round('ask', null))
    return [
      {
        name: 'loop held by a 500 KB push',
        value: median(pushes.map(({ loop }) => loop)),
        unit: 'ms',
        limit: 4,
      },
      {
        name: 'loop held by a 20 MB answer',
        value: median(answers.map(({ loop }) => loop)),
        unit: 'ms',
        limit: 50,
      },
      { name: 'page held by a 20 MB answer', value: median(answers.map(({ page }) => page)), unit: 'ms' },
      { name: 'a 20 MB answer there and back', value: median(answers.map(({ whole }) => whole)), unit: 'ms' },
    ]
  } finally {
    await stop()
  }
}

async function repeated<Value>(measure: () => Promise<Value>): Promise<Value[]> {
  const values: Value[] = []
  while (values.length < ROUNDS) values.push(await measure())
  return values
}
