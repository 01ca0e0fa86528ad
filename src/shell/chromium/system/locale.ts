/** The locale that the user chose in the system, such as "en_GB" or "zh_CN". */
import { type Environment, runProgramSync } from './outside-program'

const FALLBACK = 'en-US'
const READ_DEADLINE_MS = 2_000

export function systemLocale(env: Environment, platform = process.platform): string {
  // An application started from the desktop of macOS has no locale in its environment.
  const chosen =
    platform === 'darwin' ? appleLocale(env) : env['LC_ALL'] || env['LC_MESSAGES'] || env['LANG'] || ''
  // Without the encoding and the variant: "de_DE.UTF-8", "en_US@calendar=buddhist".
  const locale = chosen.trim().split(/[.@]/, 1)[0] ?? ''
  return locale === '' || locale === 'C' || locale === 'POSIX' ? FALLBACK : locale
}

function appleLocale(env: Environment): string {
  const end = runProgramSync('defaults', ['read', '-g', 'AppleLocale'], { env, deadlineMs: READ_DEADLINE_MS })
  return end.kind === 'ended' && end.code === 0 ? end.output : ''
}
