/// <reference lib="dom" />
/**
 * The bridge's foothold in the page's own world: builds the one object that the page sees. It shares a world
 * with code that may change every prototype later on, so whatever it uses is taken now, before the page's
 * scripts run, and called through `apply` alone.
 *
 * The line to the bridge's world is a DOM node that only the two hold; both worlds see the same node and each
 * its own copy of an event's detail.
 */
import type { PageArgument, PageCallback, PageFailure, PageOutcome, PageSettled } from './bridge-messages'

type PageFunction = (...args: unknown[]) => unknown

export function installFacade(handOver: string): void {
  if (window !== window.top) return

  const { apply } = Reflect
  const { create, defineProperty, freeze, getOwnPropertyDescriptor } = Object
  const [PagePromise, PageError, Custom, Drag, Transfer] = [
    Promise,
    Error,
    CustomEvent,
    DragEvent,
    DataTransfer,
  ]
  const copy = structuredClone
  const { addEventListener, dispatchEvent } = EventTarget.prototype
  const { add } = DataTransferItemList.prototype
  const getter = (prototype: object, name: string): PageFunction => {
    const get = getOwnPropertyDescriptor(prototype, name)?.get
    if (get === undefined) throw new Error(`no getter ${name}`)
    return get
  }
  const detailOf = getter(CustomEvent.prototype, 'detail')
  const itemsOf = getter(DataTransfer.prototype, 'items')
  const modifiedOf = getter(File.prototype, 'lastModified')

  type Pending = { resolve(value: unknown): void; reject(failure: unknown): void }
  const pending: Record<number, Pending> = create(null)
  const callbacks: Record<number, Record<number, PageFunction>> = create(null)
  let calls = 0
  let wire: EventTarget
  let outcome: PageOutcome

  const listen = <Detail>(type: string, listener: (detail: Detail) => void) => {
    apply(addEventListener, wire, [type, (event: Event) => listener(apply(detailOf, event, []) as Detail)])
  }
  // The records have no prototype: the page could answer for the fields that they leave out.
  const tell = (type: string, detail: unknown) => {
    apply(dispatchEvent, wire, [new Custom(type, { __proto__: null, detail } as CustomEventInit)])
  }

  const isFile = (value: unknown): boolean => {
    try {
      apply(modifiedOf, value, [])
      return true
    } catch {
      return false
    }
  }
  const handFileOver = (file: unknown) => {
    const transfer = new Transfer()
    apply(add, apply(itemsOf, transfer, []), [file])
    apply(dispatchEvent, wire, [
      new Drag('file', { __proto__: null, dataTransfer: transfer } as DragEventInit),
    ])
  }
  // Copied before anything is sent: reading the page's values can run the page's code.
  const data = (value: unknown): PageArgument => {
    try {
      return { kind: 'data', value: copy(value) }
    } catch {
      return { kind: 'data' }
    }
  }

  const thrown = (failure: PageFailure): unknown => {
    if (failure.kind === 'error') return new PageError(failure.message)
    return freeze(failure.value)
  }

  const call = (member: string, given: readonly unknown[]): unknown => {
    const id = ++calls
    const functions: Record<number, PageFunction> = create(null)
    const args: PageArgument[] = []
    for (let at = 0; at < given.length; at++) {
      const value = given[at]
      if (typeof value === 'function') {
        functions[at] = value as PageFunction
        args[at] = { kind: 'function' }
      } else if (isFile(value)) {
        handFileOver(value)
        args[at] = { kind: 'file' }
      } else {
        args[at] = data(value)
      }
    }

    callbacks[id] = functions
    tell('call', { call: id, member, args })
    const answered = outcome
    switch (answered.kind) {
      case 'data':
        delete callbacks[id]
        return answered.value
      case 'failed':
        delete callbacks[id]
        throw thrown(answered.failure)
      case 'pending':
        return new PagePromise((resolve, reject) => {
          pending[id] = { resolve, reject }
        })
      case 'end':
        return () => {
          delete callbacks[id]
          tell('end', id)
        }
    }
  }

  const expose = ({ name, members }: { name: string; members: readonly string[] }) => {
    const api: Record<string, PageFunction> = {}
    for (let at = 0; at < members.length; at++) {
      const member = members[at] as string
      api[member] = (...args) => call(member, args)
    }
    defineProperty(window, name, { value: freeze(api), enumerable: true })
  }

  const takeWire = (event: Event) => {
    wire = (event as MouseEvent).relatedTarget as EventTarget
    listen('expose', expose)
    listen('outcome', (detail: PageOutcome) => {
      outcome = detail
    })
    listen('settled', (detail: PageSettled) => {
      const waiting = pending[detail.call]
      delete pending[detail.call]
      delete callbacks[detail.call]
      if (detail.kind === 'data') waiting?.resolve(detail.value)
      else waiting?.reject(thrown(detail.failure))
    })
    listen('callback', (detail: PageCallback) => {
      const callback = callbacks[detail.call]?.[detail.argument]
      if (callback !== undefined) apply(callback, undefined, detail.args)
    })
  }
  document.addEventListener(handOver, takeWire, { once: true })
}
