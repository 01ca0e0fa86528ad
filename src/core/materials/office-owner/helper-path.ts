/** Where the supervising helper lies. */
import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { BoundedRunRequest } from '../tools/runners/bounded-run'

/**
 * A packaged build runs only the helper that it ships, since its environment and working folder are chosen
 * by whoever starts it. A caller that does not say which build this is counts as packaged.
 */
export function helperPath(
  { packaged, resourcesFolder }: BoundedRunRequest['installation'] = { packaged: true },
): string | null {
  const override = process.env['KESTRANE_OFFICE_OWNER']
  if (!packaged && override) return resolve(override)
  const shipped = resourcesFolder && join(resourcesFolder, 'office-owner', 'office-owned-process')
  if (shipped && existsSync(shipped)) return shipped
  return packaged ? null : resolve('out-office-owner', 'office-owned-process')
}
