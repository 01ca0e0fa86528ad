/**
 * On Linux the browser reads file names by its locale, and crashes on a name that the locale cannot spell. One
 * variable that names a locale which is not installed is enough to leave it with plain ASCII.
 */
import { systemLocale } from '../system/locale'
import { type Environment, runProgramSync } from '../system/outside-program'

const LIST_DEADLINE_MS = 2_000

/** The variables that put the browser in a UTF-8 locale; none where the user's own is one. */
export function utf8Locale(
  env: Environment,
  installed: () => readonly string[] = () => installedLocales(env),
): Record<string, string> {
  const characters = env['LC_ALL'] || env['LC_CTYPE'] || env['LANG'] || ''
  if (plain(characters).includes('.utf8')) {
    const known = new Set(installed().map(plain))
    if (namedLocales(env).every((name) => known.has(plain(name)))) return {}
  }
  // The browser takes its own language from LANGUAGE first, installed or not.
  return { LC_ALL: 'C.UTF-8', LANGUAGE: env['LANGUAGE'] || systemLocale(env, 'linux').replace('-', '_') }
}

function namedLocales(env: Environment): readonly string[] {
  if (env['LC_ALL']) return [env['LC_ALL']]
  return Object.entries(env).flatMap(([name, value]) =>
    value && (name === 'LANG' || name.startsWith('LC_')) ? [value] : [],
  )
}

/** "en_GB.UTF-8" is listed as "en_GB.utf8". */
const plain = (locale: string): string => locale.toLowerCase().replaceAll('-', '')

function installedLocales(env: Environment): readonly string[] {
  const end = runProgramSync('locale', ['-a'], { env, deadlineMs: LIST_DEADLINE_MS })
  return end.kind === 'ended' ? end.output.split('\n') : []
}
