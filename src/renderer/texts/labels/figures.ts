/** Counts, durations and points in time as the texts show them. */

/** As seconds this is the year 5138, as milliseconds the year 1973. */
const FIRST_TIME_IN_MS = 100_000_000_000

/** With commas between the thousands, in both languages. */
export function grouped(count: number): string {
  return count.toLocaleString('en-US')
}

export function seconds(ms: number): string {
  return (Math.max(0, ms) / 1000).toFixed(1)
}

/** Vendors tell times in seconds or in milliseconds. */
export function timestampMs(value: number): number {
  return Math.abs(value) < FIRST_TIME_IN_MS ? value * 1000 : value
}

/** The time of day, with the date when it is not today's. */
export function formatResetTime(value: number, locale: string | undefined, now = Date.now()): string {
  const time = new Date(timestampMs(value))
  const today = time.toDateString() === new Date(now).toDateString()
  return time.toLocaleString(locale, {
    ...(today ? {} : { year: 'numeric', month: '2-digit', day: '2-digit' }),
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  })
}

export function resetTimeText(value: number): string {
  return formatResetTime(value, document.documentElement.lang || undefined)
}

/** The time of day in hours and minutes, as the language writes it. */
export function clock(at: number, language: string): string {
  return new Date(at).toLocaleTimeString(language, { hour: '2-digit', minute: '2-digit' })
}
