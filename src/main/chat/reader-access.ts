/** The composition root's way to the programs that read files. Nothing of them is loaded before the first file. */
import type { ReaderTools } from '../../core/materials/tools/reader-tools'
import { desktop } from '../desktop'

let tools: Promise<ReaderTools> | undefined

export function readerTools(): Promise<ReaderTools> {
  tools ??= import('../../core/materials/tools').then(({ chatReaderTools }) =>
    chatReaderTools(desktop().app.resourcesPath),
  )
  return tools
}
