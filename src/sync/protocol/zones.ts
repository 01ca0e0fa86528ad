/** The cloud keeps one zone for each generation of the synced data. */

export const HOME_GENERATION = 1

/** Why a zone was made. */
export const EPOCH_REASONS = ['purge', 'fresh'] as const
export type EpochReason = (typeof EPOCH_REASONS)[number]

const ZONE_PREFIX = 'pz-'
const ZONE_NAME_PATTERN = /^pz-[1-9][0-9]*$/

export function isGeneration(value: unknown): value is number {
  return typeof value === 'number' && Number.isSafeInteger(value) && value >= 1
}

export function zoneName(generation: number): string {
  if (!isGeneration(generation)) throw new RangeError('a generation must be a positive safe integer')
  return `${ZONE_PREFIX}${generation}`
}

/** Null for a zone that is not one of ours. */
export function parseZoneName(name: string): number | null {
  const generation = ZONE_NAME_PATTERN.test(name) ? Number(name.slice(ZONE_PREFIX.length)) : null
  return isGeneration(generation) ? generation : null
}

/** Each once, ascending. */
export function generationsOf(names: readonly string[]): number[] {
  return [...new Set(names.flatMap((name) => parseZoneName(name) ?? []))].sort((a, b) => a - b)
}
