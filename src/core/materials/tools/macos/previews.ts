/** What macOS makes of any document: the preview of Quick Look, and the text that Spotlight indexes. */
import { lstat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { runInSlices, type Steps } from '../../../tasks/steps'
import type { SystemPreviews } from '../picture-tools'
import type { BoundedRunner } from '../runners/bounded-run'
import { runTool } from '../runners/run-tool'
import { MACOS_PROGRAMS } from './programs'

const QUICK_LOOK_OUTPUT_BYTES = 1_048_576
const TEXT_KEY = 'kMDItemTextContent = "'
const ESCAPED: Readonly<Record<string, string>> = Object.freeze({ n: '\n', t: '\t', r: '\r' })
const PIECES_PER_SLICE = 8_192

export function macosPreviews(runner: BoundedRunner): SystemPreviews {
  return {
    async quickLookPreview(path, outputFolder, deadline) {
      await runTool({
        executable: MACOS_PROGRAMS.qlmanage,
        args: ['-p', '-o', outputFolder, path],
        deadline,
        maxOutputBytes: QUICK_LOOK_OUTPUT_BYTES,
        runner,
      })
      const preview = join(outputFolder, `${basename(path)}.qlpreview`)
      // The program ends well even when it could make no preview.
      const status = await lstat(preview).catch(() => null)
      return status?.isDirectory() ? preview : null
    },

    async spotlightText(path, deadline, maxOutputBytes) {
      const output = await runTool({
        executable: MACOS_PROGRAMS.mdimport,
        args: ['-t', '-d3', path],
        deadline,
        maxOutputBytes,
        runner,
        // What it tells at this level counts as messages.
        readsBothStreams: true,
      })
      return (await runInSlices(parseSpotlightTextContent(output))) ?? ''
    },
  }
}

/** The indexed text in the importer's output, which writes every character beyond ASCII as an escape. */
function* parseSpotlightTextContent(output: string): Steps<string | null> {
  const key = output.indexOf(TEXT_KEY)
  if (key === -1) return null
  let text = ''
  let pieces: string[] = []
  for (const [piece, unit, escaped] of output
    .slice(key + TEXT_KEY.length)
    .matchAll(/\\(?:U([0-9a-fA-F]{4})|(.))|[^"\\]+|"/gs)) {
    if (piece === '"') return text + pieces.join('')
    if (unit !== undefined) pieces.push(String.fromCharCode(Number.parseInt(unit, 16)))
    else pieces.push(escaped === undefined ? piece : (ESCAPED[escaped] ?? escaped))
    if (pieces.length < PIECES_PER_SLICE) continue
    text += pieces.join('')
    pieces = []
    yield
  }
  return null
}
