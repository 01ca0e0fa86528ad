import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { errorCode } from '../../src/shared/basics/error-code'

/** The files under a folder that hold the text in a form that anybody can read. */
export function filesHolding(folder: string, text: string): readonly string[] {
  const forms = [
    Buffer.from(text),
    Buffer.from(text, 'utf16le'),
    Buffer.from(Buffer.from(text).toString('base64')),
  ]
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name)
    try {
      if (entry.isDirectory()) return filesHolding(path, text)
      if (!entry.isFile()) return []
      const content = readFileSync(path)
      return forms.some((form) => content.includes(form)) ? [path] : []
    } catch (error) {
      // A running application and its browser rename and remove things between the listing and the read.
      if (errorCode(error) === 'ENOENT') return []
      throw error
    }
  })
}
