/** Joins exporting and clearing to the application: at its start, before any service exists, and while it runs. */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { ChatQuestionStore } from '../../core/chat/store/question-store'
import { removeAbandonedFolders } from '../../core/materials/tools/private-folder'
import type { ClearResult } from '../../shared/ipc/answers'
import { attempt } from '../observe/attempt'
import type { LastBreathWriter } from '../observe/exit/last-breath'
import type { MainServices } from '../services-types'
import { mainState } from '../state'
import { languageOf } from '../stores/settings'
import { failed } from './clear/items'
import { createClearApiKeys } from './clear/removals'
import { type ResumePorts, type ResumeResult, resumeClear } from './clear/resume'
import type { ClearPorts } from './clear/run-clear'
import { buildClearTargets } from './clear/targets'
import { createWriteGates } from './clear/write-gates'
import { busyClear, createDataControl, type DataControl, type DataControlHost } from './data-control'
import { createDataExport, type DataExportDeps, refusedExport } from './export/data-export'
import { checkedSavePath } from './export/save-path'
import { removeUnfinishedExports } from './export/unfinished'
import { createProductionFsPort, type DataFsPort } from './fs-port'
import { createClearLabels, createExportLabels } from './labels'
import { type DataLayout, dataControlConfig } from './layout'

/**
 * What both ways into this module need: finishing an old clear at the start, and the wiring of a
 * running application. Without `fs`, `diskPorts` makes the production port for the layout.
 */
type DiskDeps = Pick<ResumePorts, 'clearWebStorage' | 'randomId'> & {
  readonly layout: DataLayout
  readonly fs?: DataFsPort
}

type PendingClearDeps = DiskDeps & Required<Pick<ResumePorts, 'say' | 'whenWindowsPrepared'>>

export type DataWiringDeps = DiskDeps &
  Pick<ClearPorts, 'confirm' | 'now'> & {
    readonly services: MainServices
    /** Whether the chat service once gave up waiting for a run, which may then still write. */
    readonly chatStopStalled: () => boolean
    readonly lastBreath: LastBreathWriter | null
    readonly pickSavePath: DataExportDeps['pickSavePath']
    readonly relaunch: () => void
    readonly quit: () => void
    readonly stopSync: () => Promise<void>
    /** Without it a clear leaves the copies in the cloud, as its first box says. */
    readonly clearCloudCopies?: () => Promise<void>
  }

/** Carries out a clear that an earlier run did not finish. */
export function recoverPendingClear(deps: PendingClearDeps): Promise<ResumeResult> {
  // There are no services to ask at this point: lines go to the caller's `say`, and the labels
  // below are fixed to English instead of following the settings.
  const ports = { ...diskPorts(deps, deps.say), whenWindowsPrepared: deps.whenWindowsPrepared }
  const labels = createClearLabels(() => 'en')
  return resumeClear(ports, dataControlConfig(deps.layout), labels)
}

/** Puts the write gates into the live services, so it is called once in a run. */
export function createDataWiring(deps: DataWiringDeps): { host: DataControlHost; control: DataControl } {
  const { layout, services, now, randomId } = deps
  const { userData } = layout
  // Here the services exist, so what the disk ports have to say goes to the log as a warning.
  const disk = diskPorts(deps, (line) => services.logger.warn({ event: 'data.say' }, line))
  const language = () => languageOf(services.settings)

  // Begun before any export of this run, whose own file it must not meet.
  void removeUnfinishedExports(disk.fs, userData)
  const exporter = createDataExport({
    userData,
    store: new ChatQuestionStore(userData),
    fs: disk.fs,
    // The exporter never sees the raw choice of the panel: the path passes through
    // `checkedSavePath` first.
    pickSavePath: async (options, request) =>
      checkedSavePath(disk.fs, await deps.pickSavePath(options, request)),
    // `control` is declared further down and itself needs `exporter`. This works because the
    // function reads it only when called, so nothing may call it before `createDataControl` has
    // returned.
    isClearPending: () => control.state() !== 'idle',
    isQuitting: () => mainState.shutdownStarted,
    labels: createExportLabels(language),
    now,
    randomId,
    yieldToLoop: nextTurn,
  })
  const control: DataControl = createDataControl(
    {
      ...disk,
      exporter,
      confirm: deps.confirm,
      freeze: createWriteGates({ ...services, lastBreath: deps.lastBreath }),
      // The order matters: sync is stopped before the chat service is disposed, and the stalled
      // flag is read last, since the disposal may be what gives up on a run. A stalled run gives
      // `stopped: false`.
      async stopChat() {
        await deps.stopSync()
        await services.chat.dispose()
        return { stopped: !deps.chatStopStalled() }
      },
      closeDb: services.closeChatDb,
      // `finally` starts the application again even when the work after the clear has failed. The
      // same holds for `quit`.
      relaunch: () => afterClear(deps).finally(deps.relaunch),
      quit: () => afterClear(deps).finally(deps.quit),
      now,
    },
    dataControlConfig(layout),
    { clear: createClearLabels(language) },
  )
  // The refusals of `hostOf` apply to calls through `host`. A call on `control` itself does not
  // pass them.
  return { host: hostOf(control, deps.chatStopStalled), control }
}

/**
 * One shape for both places in `hostOf` that refuse because of a stalled run, so the window gets
 * the same answer whether the stall came before or during the clear.
 */
export function stopTimedOut(): ClearResult {
  return { status: 'failed', phase: 'precondition', items: [failed('chat', 'stop_timed_out')] }
}

/** One export at a time, and no clear that would remove the folders under it. */
function hostOf(control: DataControl, chatStopStalled: () => boolean): DataControlHost {
  // Shared by both methods below. It is set before the first `await`, so a second request in the
  // same turn already finds it true.
  let exporting = false
  return {
    async exportAll(request) {
      if (exporting) return refusedExport('export_running')
      exporting = true
      try {
        return await control.exportAll(request)
      } finally {
        // Also after a canceled or failed export. Otherwise every later export and clear of this
        // run would be refused as busy.
        exporting = false
      }
    },
    async clearAll(request) {
      // A stalled run is checked first, so it wins over a running export. Nothing here resets that
      // state, and the user is not asked to confirm a clear that cannot go on.
      if (chatStopStalled()) return stopTimedOut()
      if (exporting) return busyClear()
      const result = await control.clearAll(request)
      // The run may have stalled during this very clear. Then the general failure is replaced by
      // the precise one, while a clear that did not fail keeps its own result.
      return result.status === 'failed' && chatStopStalled() ? stopTimedOut() : result
    },
  }
}

function diskPorts(deps: DiskDeps, say: (line: string) => void): ResumePorts {
  const { layout, fs = createProductionFsPort(layout), clearWebStorage, randomId } = deps
  // The target for the keys is picked by its id out of the same list that `buildClearTargets`
  // makes from the layout, so the place of the keys is described once.
  const keys = buildClearTargets(dataControlConfig(layout)).find(({ id }) => id === 'keys')
  return {
    fs,
    clearApiKeys: createClearApiKeys(fs, keys),
    clearWebStorage,
    randomId,
    say: (line) => attempt(() => say(line)),
  }
}

/**
 * Runs after a clear, before the application restarts or quits. The cloud copies come first, and a
 * rejection there is only logged, so the local steps still follow. Without `clearCloudCopies` the
 * optional call skips its `catch` as well.
 */
async function afterClear({ services, clearCloudCopies }: DataWiringDeps): Promise<void> {
  await clearCloudCopies?.().catch(() =>
    services.logger.warn({ event: 'data.cloud_copies_failed' }, 'clearing the cloud copies failed'),
  )
  await removeAbandonedFolders()
  // An acceptance given before the clear must not count afterwards: `check` then answers `needed`.
  services.consent.reset()
}
