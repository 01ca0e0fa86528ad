/** The requests to export and to clear all local data. */
import { clearResultSchema, exportResultSchema } from '../../shared/ipc/answers'
import type { Unsubscribe } from '../../shell/shell'
import type { DataControlHost } from '../data/data-control'
import { answerChannel, type RequestFrame } from './answer-channel'

type DataHandlerParts = RequestFrame & { readonly host: DataControlHost | undefined }

export function registerDataHandlers({ host, ...frame }: DataHandlerParts): Unsubscribe {
  const data = (): DataControlHost => {
    if (host === undefined) throw new Error('DataControlUnavailable')
    return host
  }
  const removeExport = answerChannel(frame, 'data.exportAll', async (_input, request) =>
    exportResultSchema.parse(await data().exportAll(request)),
  )
  const removeClear = answerChannel(frame, 'data.clearAll', async (_input, request) =>
    clearResultSchema.parse(await data().clearAll(request)),
  )
  return () => {
    removeExport()
    removeClear()
  }
}
