/** The requests to export and to clear all local data. */
import { clearResultSchema, exportResultSchema } from '../../shared/ipc/answers'
import { parseInput } from '../../shared/ipc/inputs'
import type { ShellRequest, Unsubscribe } from '../../shell/shell'
import type { DataControlHost } from '../services-types'
import { answerChannel, type RequestFrame } from './answer-channel'

type DataHandlerParts = RequestFrame & { readonly host: DataControlHost | undefined }

export function registerDataHandlers({ host, assertTrusted, run }: DataHandlerParts): Unsubscribe {
  function register<Answer>(
    channel: 'data.exportAll' | 'data.clearAll',
    operation: (data: DataControlHost, request: ShellRequest) => Promise<Answer>,
  ): Unsubscribe {
    const answer = async (request: ShellRequest, raw: unknown): Promise<Answer> => {
      assertTrusted(request.senderUrl)
      parseInput(channel, raw)
      if (host === undefined) throw new Error('DataControlUnavailable')
      return operation(host, request)
    }
    return answerChannel(channel, (request, raw) => run(channel, () => answer(request, raw)))
  }

  const removeExport = register('data.exportAll', async (data, request) =>
    exportResultSchema.parse(await data.exportAll(request)),
  )
  const removeClear = register('data.clearAll', async (data, request) =>
    clearResultSchema.parse(await data.clearAll(request)),
  )
  return () => {
    removeExport()
    removeClear()
  }
}
