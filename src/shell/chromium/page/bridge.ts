/// <reference lib="dom" />
/** Gives the bridge script its global `shellBridge`, in a world that the page's scripts cannot reach. */
import type { ShellBridge } from '../../shell'
import type {
  FromBridge,
  PageArgument,
  PageCall,
  PageFailure,
  PageOutcome,
  ToBridge,
} from './bridge-messages'
import type { Line } from './line'

export function installBridge(openLine: () => Line<FromBridge, ToBridge>, handOver: string): void {
  type Answer = { resolve(value: unknown): void; reject(error: Error): void }
  const line = openLine()
  const requests = new Map<number, Answer>()
  const listeners = new Map<string, Set<(payload: unknown) => void>>()
  let lastRequest = 0

  const takeRequest = (id: number): Answer | undefined => {
    const request = requests.get(id)
    requests.delete(id)
    return request
  }

  line.receive((message) => {
    switch (message.kind) {
      case 'reply':
        return takeRequest(message.id)?.resolve(message.value)
      case 'failure':
        return takeRequest(message.id)?.reject(new Error(message.text))
      case 'push':
        for (const listener of [...(listeners.get(message.channel) ?? [])]) listener(message.payload)
        return
      case 'paths':
        return files.take(message.paths)
    }
  })
  addEventListener('load', () => line.send({ kind: 'loaded' }), { once: true })

  const files = watchFiles()
  const page = connectPage()

  const bridge: ShellBridge = {
    invoke: (channel, input) =>
      new Promise((resolve, reject) => {
        const id = ++lastRequest
        requests.set(id, { resolve, reject })
        line.send({ kind: 'request', id, channel, input, byUser: navigator.userActivation.isActive })
      }),
    on(channel, listener) {
      const subscribed = (payload: unknown) => listener(payload)
      const known = listeners.get(channel) ?? new Set()
      listeners.set(channel, known.add(subscribed))
      return () => {
        known.delete(subscribed)
      }
    },
    pathForFile: (file) => files.pathOf(file),
    expose: page.expose,
  }
  Object.defineProperty(globalThis, 'shellBridge', { value: Object.freeze(bridge) })

  /**
   * Only this process can learn a file's path, and not while the page's event runs. So the event of a user's drop
   * or choice is held back until the paths are here, and comes again then. A drop comes again as a real one, made
   * by the browser: a copy made by a script would lack the folders' entries.
   */
  function watchFiles() {
    const paths = new Map<unknown, string>()
    let held: readonly File[] = []
    let input: HTMLInputElement | null = null
    /** The files of a drop that is about to come again. */
    let awaited: readonly File[] = []
    let awaitedSince = 0
    /** Less time than a hand needs for another drag. */
    const promptMs = 500

    const hold = (event: Event, chosen: Iterable<File>) => {
      event.preventDefault()
      event.stopImmediatePropagation()
      held = [...chosen]
      Object.assign(globalThis, { shellHeldFiles: held })
    }

    const onDrop = (event: DragEvent) => {
      const dropped = [...(event.dataTransfer?.files ?? [])]
      if (!event.isTrusted || dropped.length === 0) return
      // The same files come again as new objects; those without a path do not.
      const known = awaited.filter((file) => paths.get(file))
      awaited = []
      // A file that is being written has another time at every drop, and would be held back for as long.
      const isPrompt = performance.now() - awaitedSince < promptMs
      const isSame = (file: File, at: number) =>
        file.name === known[at]?.name && (isPrompt || file.lastModified === known[at].lastModified)
      if (dropped.length === known.length && dropped.every(isSame)) {
        for (const [at, file] of dropped.entries()) paths.set(file, paths.get(known[at]) ?? '')
        return
      }
      hold(event, dropped)
      line.send({ kind: 'files', drop: { x: event.clientX, y: event.clientY } })
    }

    const onChoice = (event: Event) => {
      const target = event.target
      if (!event.isTrusted || !(target instanceof HTMLInputElement) || target.type !== 'file') return
      input = target
      hold(event, target.files ?? [])
      // "input" comes first, and "change" right after it.
      if (event.type === 'change') line.send({ kind: 'files' })
    }

    addEventListener('drop', onDrop, true)
    addEventListener('input', onChoice, true)
    addEventListener('change', onChoice, true)

    return {
      take(found: readonly string[]) {
        for (const [at, file] of held.entries()) paths.set(file, found[at] ?? '')
        if (input === null) [awaited, awaitedSince] = [held, performance.now()]
        for (const type of ['input', 'change']) input?.dispatchEvent(new Event(type, { bubbles: true }))
        input = null
      },
      pathOf(file: unknown): string {
        const path = paths.get(file)
        if (!path) throw new Error('This is no file that the user dropped or chose')
        return path
      },
    }
  }

  /** The other end of `installFacade`. */
  function connectPage() {
    const wire = document.createElement('i')
    document.dispatchEvent(new MouseEvent(handOver, { relatedTarget: wire }))
    // While a listener runs, the page can read its event, and with it the wire, from `window.event`; not so for
    // events inside a shadow tree.
    document.createElement('div').attachShadow({ mode: 'closed' }).append(wire)

    const tell = (type: string, detail: unknown) => wire.dispatchEvent(new CustomEvent(type, { detail }))
    const hear = <Detail>(type: string, listener: (detail: Detail) => void) =>
      wire.addEventListener(type, (event) => listener((event as CustomEvent<Detail>).detail))

    const handedOver: (File | undefined)[] = []
    const ends = new Map<number, () => void>()
    let api: Readonly<Record<string, (...args: never[]) => unknown>> = {}

    const failed = (error: unknown): PageFailure =>
      error instanceof Error ? { kind: 'error', message: error.message } : { kind: 'value', value: error }

    const received = (call: number, argument: PageArgument, at: number): unknown => {
      switch (argument.kind) {
        case 'data':
          return argument.value
        case 'file':
          return handedOver.shift()
        case 'function':
          return (...args: unknown[]) => tell('callback', { call, argument: at, args })
      }
    }

    const run = ({ call, member, args }: PageCall): PageOutcome => {
      try {
        const values = args.map((argument, at) => received(call, argument, at))
        const result = api[member]?.(...(values as never[]))
        if (result instanceof Promise) {
          result.then(
            (value) => tell('settled', { call, kind: 'data', value }),
            (error) => tell('settled', { call, kind: 'failed', failure: failed(error) }),
          )
          return { kind: 'pending' }
        }
        if (typeof result === 'function') {
          ends.set(call, result as () => void)
          return { kind: 'end' }
        }
        return { kind: 'data', value: result }
      } catch (error) {
        return { kind: 'failed', failure: failed(error) }
      }
    }

    wire.addEventListener('file', (event) => {
      handedOver.push((event as DragEvent).dataTransfer?.files[0])
    })
    hear('call', (call: PageCall) => tell('outcome', run(call)))
    hear('end', (call: number) => {
      ends.get(call)?.()
      ends.delete(call)
    })

    return {
      expose(name: string, exposed: typeof api) {
        api = exposed
        tell('expose', { name, members: Object.keys(exposed) })
      },
    }
  }
}
