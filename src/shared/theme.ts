/** How the saved theme reaches the page before its first paint. */
import { isRecord } from './basics/is-record'

/** The key of the page's address that carries the theme. */
export const RENDERER_THEME_QUERY_KEY = 'kestrane-theme'

export type Theme = 'light' | 'dark'

/** The theme that a stored "appearance" setting names; null when the page is to decide. */
export function persistedRendererTheme(appearance: unknown): Theme | null {
  const theme = isRecord(appearance) ? appearance['theme'] : null
  return theme === 'light' || theme === 'dark' ? theme : null
}

export function rendererThemeQuery(
  theme: Theme | null,
  query: Readonly<Record<string, string>> = {},
): Readonly<Record<string, string>> {
  return theme === null ? query : { ...query, [RENDERER_THEME_QUERY_KEY]: theme }
}

/** The address with exactly this theme, whatever it said before. */
export function applyRendererThemeQuery(address: string, theme: Theme | null): string {
  const url = new URL(address)
  url.searchParams.delete(RENDERER_THEME_QUERY_KEY)
  if (theme !== null) url.searchParams.set(RENDERER_THEME_QUERY_KEY, theme)
  return url.href
}
