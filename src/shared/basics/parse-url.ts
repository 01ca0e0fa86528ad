/** The address, or null for a text that is none. (`URL.parse` is missing in the oldest supported runtime.) */
export function parseUrl(text: string, base?: string): URL | null {
  try {
    return new URL(text, base)
  } catch {
    return null
  }
}
