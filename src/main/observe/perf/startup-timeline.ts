/** When each step of the start was reached, in whole milliseconds since the process began. */

/** The steps in their order, each with its field in the record. */
const STARTUP_MARKS = Object.freeze({
  main_start: 'mainStartMs',
  app_ready: 'appReadyMs',
  services_ready: 'servicesReadyMs',
  ipc_registered: 'ipcRegisteredMs',
  window_created: 'windowCreatedMs',
  renderer_dom_ready: 'rendererDomReadyMs',
  first_list_painted: 'firstListPaintedMs',
} as const)

export type StartupMark = keyof typeof STARTUP_MARKS

export class StartupTimeline {
  private readonly marks = new Map<string, number>()

  constructor(private readonly uptimeMs: () => number) {}

  /** Takes a mark; only its first time counts. */
  mark(name: StartupMark): void {
    const field = STARTUP_MARKS[name]
    if (!this.marks.has(field)) this.marks.set(field, Math.round(this.uptimeMs()))
  }

  get complete(): boolean {
    return this.marks.size === Object.keys(STARTUP_MARKS).length
  }

  fields(): Readonly<Record<string, number | boolean>> {
    const totalMs = Math.max(0, ...this.marks.values())
    return { complete: this.complete, totalMs, ...Object.fromEntries(this.marks) }
  }
}
