/** Decides whether an export or a clear may run now, and remembers how far a clear has come in this run. */
import type { ClearResult, ExportResult } from '../../shared/ipc/answers'
import type { ShellRequest } from '../../shell/shell'
import { buildExportFailedStep, isConfirmed } from './clear/boxes'
import { type ResumeResult, resumeClear } from './clear/resume'
import { type ClearPorts, runClear } from './clear/run-clear'
import type { DataControlConfig } from './clear/targets'
import { type DataExport, refusedExport } from './export/data-export'
import type { ClearLabels } from './labels'

/** "clear-pending": a clear began and did not finish. "cleared": one finished, and the application restarts. */
type DataState = 'idle' | 'clearing' | 'clear-pending' | 'cleared'

/** Panels and boxes open over the window that sent the request. */
export interface DataControlHost {
  exportAll(request: ShellRequest): Promise<ExportResult>
  clearAll(request: ShellRequest): Promise<ClearResult>
}

export interface DataControl extends DataControlHost {
  state(): DataState
  resumePendingClear(): Promise<ResumeResult>
  /** Asks before it clears what the export did not save whole. */
  exportThenClear(request: ShellRequest): Promise<ClearResult>
}

export type DataControlPorts = ClearPorts & { readonly exporter: DataExport }

export function busyClear(): ClearResult {
  return { status: 'failed', phase: 'busy', items: [] }
}

export function createDataControl(
  ports: DataControlPorts,
  config: DataControlConfig,
  labels: { readonly clear: ClearLabels },
): DataControl {
  let state: DataState = 'idle'

  /** The state changes before anything is awaited, so a second request finds it. */
  async function whileClearing<Result>(work: () => Promise<{ result: Result; next?: DataState }>) {
    let after = state
    state = 'clearing'
    try {
      const { result, next } = await work()
      after = next ?? after
      return result
    } finally {
      state = after
    }
  }

  async function clearAll(request: ShellRequest): Promise<ClearResult> {
    if (state === 'clearing' || state === 'cleared') return busyClear()
    return whileClearing(() => runClear(ports, config, labels.clear, request))
  }

  async function exportAll(request: ShellRequest): Promise<ExportResult> {
    if (state === 'idle') return ports.exporter.exportAll(request)
    return refusedExport(state === 'clearing' ? 'clear_running' : 'clear_pending')
  }

  async function resumePendingClear(): Promise<ResumeResult> {
    if (state !== 'idle') return busyClear()
    return whileClearing(async () => {
      const result = await resumeClear(ports, config, labels.clear)
      return { result, next: result.status === 'none' || result.status === 'done' ? 'idle' : 'clear-pending' }
    })
  }

  async function exportThenClear(request: ShellRequest): Promise<ClearResult> {
    if (state === 'clearing') return busyClear()
    const { status } = await exportAll(request)
    if (status === 'canceled') return { status }
    if (status !== 'done') {
      const answer = await ports.confirm(buildExportFailedStep(labels.clear), request).catch(() => null)
      if (answer === null) return { status: 'failed', phase: 'dialog', items: [] }
      if (!isConfirmed(answer)) return { status: 'canceled' }
    }
    return clearAll(request)
  }

  return { state: () => state, exportAll, clearAll, resumePendingClear, exportThenClear }
}
