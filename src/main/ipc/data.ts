/** The requests to export and to clear all local data. */
import { clearResultSchema, exportResultSchema } from '../../shared/ipc/answers'
import type { DataControlHost } from '../data/data-control'
import type { HandleRequest } from './answer-channel'

export function registerDataHandlers(handle: HandleRequest, host: DataControlHost | undefined): void {
  // Checked at the request, not at registration: without a host the channels still exist and
  // answer with a code word that may be logged.
  const data = (): DataControlHost => {
    if (host === undefined) throw new Error('DataControlUnavailable')
    return host
  }
  // The result is parsed before it leaves, so one that does not fit the schema fails the request
  // instead of reaching the window.
  handle('data.exportAll', async (_input, request) =>
    exportResultSchema.parse(await data().exportAll(request)),
  )
  handle('data.clearAll', async (_input, request) => clearResultSchema.parse(await data().clearAll(request)))
}
