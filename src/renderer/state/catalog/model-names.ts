/** The names under which models are shown. */
import type { TFunction } from 'i18next'
import { SEAT_VENDOR_LABELS, type SeatVendor } from '../../../shared/seats/seat-providers'
import { STATIC_MODELS } from '../../../shared/seats/static-models'

const DISPLAY_NAMES: ReadonlyMap<string, string> = new Map(
  Object.values(STATIC_MODELS)
    .flat()
    .flatMap(({ id, displayName }) => [
      [id, displayName],
      [id.slice(id.indexOf('/') + 1), displayName],
    ]),
)

const EFFORT_LEVELS = ['minimal', 'low', 'medium', 'high', 'xhigh', 'max', 'ultra'] as const

export function catalogModelDisplayName(id: string): string | undefined {
  return DISPLAY_NAMES.get(id)
}

/** The built-in name of a model that brings none of its own; else its name or id, tidied. */
export function modelDisplayName({
  id,
  displayName,
}: {
  readonly id: string
  readonly displayName?: string
}): string {
  const ownName = displayName?.trim()
  if (ownName) return familyName(ownName) ?? ownName
  return catalogModelDisplayName(id) ?? familyName(id) ?? (/^[a-z]+$/.test(id) ? capitalised(id) : id)
}

/** With the vendor's product word in front. No caller at present, since every built-in name begins with it. */
export function productModelName(vendor: SeatVendor, name: string): string {
  const { product } = SEAT_VENDOR_LABELS[vendor]
  return name.toLowerCase().startsWith(product.toLowerCase()) ? name : `${product} ${name}`
}

/** No caller at present, since no effort is shown. */
export function effortLabel(t: TFunction<'sidebar'>, effort: string): string {
  const level = EFFORT_LEVELS.find((each) => each === effort)
  return level === undefined ? effort : t(`dialog.effortLevels.${level}`)
}

/** A name of one of the two families whose spelling is known; undefined for any other. */
function familyName(source: string): string | undefined {
  const [family, ...parts] = source.split(/[-\s]+/).filter((part) => part !== '')
  if (parts.length === 0) return undefined
  switch (family?.toLowerCase()) {
    case 'gpt':
      return gptName(parts)
    case 'claude':
      return claudeName(parts)
    default:
      return undefined
  }
}

function gptName(parts: readonly string[]): string {
  const rest = parts.map(capitalised).join(' ')
  return /^\d/.test(rest) ? `GPT-${rest}` : `GPT ${rest}`
}

/** Leaves out a closing date, and joins "4-5" to "4.5". */
function claudeName(parts: readonly string[]): string {
  const words = ['Claude']
  for (const part of /^\d{8}$/.test(parts.at(-1) ?? '') ? parts.slice(0, -1) : parts) {
    const continuesVersion = /^\d{1,2}$/.test(part) && /^[\d.]+$/.test(words.at(-1) ?? '')
    words.push(continuesVersion ? `${words.pop()}.${part}` : capitalised(part))
  }
  return words.join(' ')
}

function capitalised(word: string): string {
  return word.charAt(0).toUpperCase() + word.slice(1)
}
