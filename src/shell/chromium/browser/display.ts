/** Whether windows can be shown here, and what a test run asks for. */
import type { ChromiumShellOptions } from '../options'

type Display = {
  readonly headless: boolean
  /** The loopback port on which the browser also listens for a test driver. */
  readonly debugPort: number | null
  /** What the user should know about it. */
  readonly notice?: string
}

export function readDisplay(
  { isPackaged, env }: Pick<ChromiumShellOptions, 'isPackaged' | 'env'>,
  platform = process.platform,
): Display {
  const port = isPackaged ? Number.NaN : Number(env['KESTRANE_E2E_DEBUG_PORT'] || Number.NaN)
  const debugPort = Number.isInteger(port) && port > 0 && port < 65_536 ? port : null
  if (!isPackaged && env['KESTRANE_E2E_HEADLESS'] === '1') return { headless: true, debugPort }
  const hasDisplay = platform === 'darwin' || Boolean(env['DISPLAY'] || env['WAYLAND_DISPLAY'])
  return hasDisplay
    ? { headless: false, debugPort }
    : {
        headless: true,
        debugPort,
        notice: 'No display found: running without a window. Press Ctrl+C to stop.',
      }
}
