/** Runs a script under the first Python runtime that passes the script's own self-test. */
import { existsSync } from 'node:fs'
import { isRecord } from '../../../../shared/basics/is-record'
import { parseJson } from '../../../../shared/basics/parse-json'
import { ExtractionError } from '../../read-errors'
import { EXTRACTION_LIMITS } from '../../read-limits'
import { officePythonCommand } from '../../tools/office-runtime'
import { runExtractor } from '../../tools/runners/run-extractor'
import { type Extraction, type ExtractorAnswer, type ExtractorSetting, firstUsable } from '../extractor'
import { PROBE_TOKEN, PYTHON_PREAMBLE } from './preamble'
import { DOCX_SCRIPT, PPTX_SCRIPT, XLSX_SCRIPT } from './scripts'

/**
 * Tried in this order, after the bundled runtime if there is one. The paths are absolute, so the
 * PATH of the process has no influence on the choice.
 */
const PYTHON_CANDIDATES = ['/usr/bin/python3', '/opt/homebrew/bin/python3', '/usr/local/bin/python3']

const extractorOf = (script: string) => (path: string, deadline: number, setting?: ExtractorSetting) =>
  extractPython(script, path, deadline, setting)

export const extractDocx = extractorOf(DOCX_SCRIPT)
export const extractPptx = extractorOf(PPTX_SCRIPT)
export const extractXlsx = extractorOf(XLSX_SCRIPT)

export async function extractPython(
  script: string,
  path: string,
  deadline: number,
  { resourcesFolder, run = runExtractor }: ExtractorSetting = {},
): Promise<ExtractorAnswer> {
  const program = ['-c', PYTHON_PREAMBLE + script]
  const runtimes = pythonExtractorCandidates(bundledPythonCommand(resourcesFolder))
  // The self-test must print the token and nothing else. The trim is needed because Python's print
  // ends its output with a line feed.
  const executable = await firstUsable(runtimes, async (runtime) => {
    const { stdout } = await run(runtime, [...program, 'probe'], { deadline })
    return stdout.trim() === PROBE_TOKEN ? runtime : null
  })
  // The same program runs again in the other mode. Under "-c" the words after the program start at
  // sys.argv[1], so "extract" arrives there and the path in sys.argv[2].
  const { stdout } = await run(executable, [...program, 'extract', path], {
    deadline,
    maxBytes: EXTRACTION_LIMITS.readBytes,
  })
  const { text, limitations, version } = readAnswer(stdout)
  // The script looks for text before it shortens the lines, so this is not a repetition: blank
  // lines followed by one huge line pass there, and only the blank ones survive the cut.
  if (text.trim() === '') throw new ExtractionError('ATTACHMENT_NO_TEXT')
  return { text, limitations, version, executable }
}

export function bundledPythonCommand(resourcesFolder?: string): string | null {
  return officePythonCommand(resourcesFolder)
}

export function pythonExtractorCandidates(
  shipped = bundledPythonCommand(),
  exists: (path: string) => boolean = existsSync,
): string[] {
  // A bundled runtime is listed first, and only if it exists on disk. The fixed candidates are
  // added unchecked.
  return [...(shipped !== null && exists(shipped) ? [shipped] : []), ...PYTHON_CANDIDATES]
}

export function isExtraction(value: unknown): value is Extraction {
  if (!isRecord(value)) return false
  const { text, version, limitations } = value
  // The strings are tested in one list together with each limitation. An empty list of limitations
  // is valid, and so is empty text, which extractPython refuses afterwards.
  return (
    Array.isArray(limitations) && [text, version, ...limitations].every((part) => typeof part === 'string')
  )
}

function readAnswer(stdout: string): Extraction {
  const answer = parseJson(stdout)
  if (isExtraction(answer)) return answer
  throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
}
