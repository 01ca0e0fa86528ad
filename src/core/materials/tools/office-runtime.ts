/**
 * Where pandoc and Python lie if they were put into the resources folder; null when no place is known. An
 * unpackaged run may name one other folder that holds both programs.
 */
import { join } from 'node:path'

type Place = (resourcesFolder?: string, override?: string) => string | null

const folderAt =
  (...names: readonly string[]): Place =>
  (resourcesFolder, override = process.env['KESTRANE_E2E_OFFICE_BIN']) =>
    override || (resourcesFolder ? join(resourcesFolder, ...names) : null)

const programIn =
  (place: Place, name: string): Place =>
  (resourcesFolder, override) => {
    const folder = place(resourcesFolder, override)
    return folder && join(folder, name)
  }

const officeRuntimeDirectory = folderAt('pandoc')
export const officePandocCommand = programIn(officeRuntimeDirectory, 'pandoc')
/** No caller at present, since only the program in it is run. */
export const officePythonRoot = folderAt('python')
const officePythonBinDirectory = folderAt('python', 'bin')
export const officePythonCommand = programIn(officePythonBinDirectory, 'python3')
