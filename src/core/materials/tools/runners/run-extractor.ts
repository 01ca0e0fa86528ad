/** Runs an extractor in a process group of its own, of which nothing outlives the run. */
import { type ChildProcess, spawn } from 'node:child_process'
import { isAbsolute } from 'node:path'
import { signalProcessGroup } from '../../../processes/signals'
import { type ExtractionCode, ExtractionError } from '../../read-errors'
import { EXTRACTION_LIMITS } from '../../read-limits'
import { CappedOutput } from './capped-output'

const INHERITED = ['PATH', 'HOME', 'TMPDIR', 'TMP', 'TEMP', 'SYSTEMROOT', 'WINDIR']
/** What an extractor can tell by printing it, and nothing else, on its error stream. */
const REPORTED_CODES: readonly ExtractionCode[] = ['ATTACHMENT_EXTRACTION_LIMIT', 'ATTACHMENT_NO_TEXT']
const hasGroups = process.platform !== 'win32'

export function extractorEnvironment(): Record<string, string> {
  const inherited = INHERITED.flatMap((name) => {
    const value = process.env[name]
    return value === undefined ? [] : [[name, value] as const]
  })
  return {
    ...Object.fromEntries(inherited),
    LC_ALL: 'C',
    LANG: 'C',
    PYTHONPATH: '',
    PYTHONHOME: '',
    // The shipped interpreter lies in a signed bundle, which compiled files would break.
    PYTHONDONTWRITEBYTECODE: '1',
  }
}

/** Fails only with an `ExtractionError`. */
export async function runExtractor(
  executable: string,
  args: readonly string[],
  { deadline, maxBytes = EXTRACTION_LIMITS.outputBytes }: { deadline: number; maxBytes?: number },
): Promise<{ readonly stdout: string; readonly stderr: string }> {
  if (!isAbsolute(executable)) throw new ExtractionError('ATTACHMENT_EXTRACTOR_UNAVAILABLE')
  const timeoutMs = Math.min(EXTRACTION_LIMITS.fileMs, deadline - Date.now())
  if (timeoutMs <= 0) throw new ExtractionError('ATTACHMENT_EXTRACTION_TIMEOUT')

  const child = start(executable, args)
  const killGroup = groupKiller(child)
  const output = new CappedOutput(maxBytes)
  let timer: NodeJS.Timeout | undefined
  const failure = await new Promise<ExtractionCode | null>((finish) => {
    timer = setTimeout(() => finish('ATTACHMENT_EXTRACTION_TIMEOUT'), timeoutMs)
    for (const stream of ['stdout', 'stderr'] as const) {
      child[stream]?.on('data', (chunk: Buffer) => {
        if (!output.add(stream, chunk)) finish('ATTACHMENT_EXTRACTION_LIMIT')
      })
    }
    child.on('error', () => finish('ATTACHMENT_EXTRACTOR_UNAVAILABLE'))
    // What the child has left behind would hold the pipes open.
    child.on('exit', killGroup)
    child.on('close', (status) => finish(status === 0 ? null : reportedCode(output.texts().stderr)))
  })
  clearTimeout(timer)
  killGroup()
  if (failure !== null) throw new ExtractionError(failure)
  return output.texts()
}

function start(executable: string, args: readonly string[]): ChildProcess {
  try {
    const env = extractorEnvironment()
    return spawn(executable, args, { stdio: ['ignore', 'pipe', 'pipe'], env, detached: hasGroups })
  } catch (cause) {
    throw new ExtractionError('ATTACHMENT_EXTRACTOR_UNAVAILABLE', { cause })
  }
}

/** Kills once only: after that the group's number may be given to somebody else. */
function groupKiller(child: ChildProcess): () => void {
  let killed = false
  return () => {
    if (killed || child.pid === undefined) return
    killed = true
    const delivered = hasGroups && signalProcessGroup(child.pid, 'SIGKILL', 'extractorRunner') === 'delivered'
    if (!delivered) child.kill('SIGKILL')
  }
}

function reportedCode(stderr: string): ExtractionCode {
  return REPORTED_CODES.find((code) => code === stderr.trim()) ?? 'ATTACHMENT_EXTRACTION_FAILED'
}
