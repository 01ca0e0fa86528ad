/** Which settings the window may read and write, and what it may store in them. */
import { z } from 'zod'
import { boundedText } from '../../basics/bounded-text'
import { isRecord } from '../../basics/is-record'
import { LANGUAGES } from '../../question/vocabulary'
import {
  CHAT_ORGANIZER_POLICIES,
  CHAT_ORGANIZER_POLICY_SETTING_KEY,
  CHAT_SEATS_SETTING_KEY,
  CHAT_SINGLE_SEAT_SETTING_KEY,
  chatSeatsSchema,
  chatSingleSeatSchema,
  SEAT_PROVIDERS_SETTING_KEY,
  seatProvidersSchema,
} from '../../seats/chat-seats'
import { isSeatVendor } from '../../seats/seat-providers'
import {
  API_SPEND_CAP_BY_VENDOR_SETTING_KEY,
  API_SPEND_CAP_SETTING_KEY,
  APPEARANCE_SETTING_KEY,
  CHAT_SEAT_WEB_SEARCH_SETTING_KEY,
  CHAT_WEB_SOURCES_SETTING_KEY,
  DEFAULT_INTERJECTION_MODE_SETTING_KEY,
  EXPERIMENTAL_VENDORS_SETTING_KEY,
  MODEL_CATALOG_AUTO_CHECK_SETTING_KEY,
  validApiSpendCapUsd,
} from '../../settings'

export const SETTINGS_GET_KEYS = [
  CHAT_WEB_SOURCES_SETTING_KEY,
  EXPERIMENTAL_VENDORS_SETTING_KEY,
  API_SPEND_CAP_SETTING_KEY,
  API_SPEND_CAP_BY_VENDOR_SETTING_KEY,
  CHAT_SEATS_SETTING_KEY,
  CHAT_SINGLE_SEAT_SETTING_KEY,
  CHAT_SEAT_WEB_SEARCH_SETTING_KEY,
  DEFAULT_INTERJECTION_MODE_SETTING_KEY,
  APPEARANCE_SETTING_KEY,
] as const

export const SETTINGS_SET_KEYS = [
  CHAT_WEB_SOURCES_SETTING_KEY,
  API_SPEND_CAP_SETTING_KEY,
  API_SPEND_CAP_BY_VENDOR_SETTING_KEY,
  CHAT_SEATS_SETTING_KEY,
  CHAT_SINGLE_SEAT_SETTING_KEY,
  CHAT_SEAT_WEB_SEARCH_SETTING_KEY,
  DEFAULT_INTERJECTION_MODE_SETTING_KEY,
] as const

const PROFILE_INSTRUCTION_MAX_LENGTH = 4_000

const jsonValue = z.json()

const instructions = boundedText({ max: PROFILE_INSTRUCTION_MAX_LENGTH }).default('')

const profileSchema = z.strictObject({
  fullName: z.string().default(''),
  preferredName: z.string().default(''),
  instructionsClaude: instructions,
  instructionsCodex: instructions,
})

/**
 * Checks a setting and its new value together. A key without a rule of its own takes any JSON value; which
 * keys may be written at all is for the caller to add.
 */
export function createSettingsSetSchema(profile: z.ZodType) {
  const valueRules = new Map<string, z.ZodType>([
    flag('webSearchDefault'),
    flag('telemetryOptIn'),
    flag(MODEL_CATALOG_AUTO_CHECK_SETTING_KEY),
    ['profile', profile],
    [
      API_SPEND_CAP_SETTING_KEY,
      z.custom(validApiSpendCapUsd, { error: 'apiSpendCapUsd must be a number between 0 and 1000' }),
    ],
    [
      API_SPEND_CAP_BY_VENDOR_SETTING_KEY,
      z.custom(isCapByVendor, {
        error: 'apiSpendCapUsdByVendor must map seat vendors to numbers between 0 and 1000',
      }),
    ],
    [SEAT_PROVIDERS_SETTING_KEY, seatProvidersSchema],
    [CHAT_SEATS_SETTING_KEY, chatSeatsSchema],
    [CHAT_SINGLE_SEAT_SETTING_KEY, chatSingleSeatSchema],
    [
      CHAT_ORGANIZER_POLICY_SETTING_KEY,
      z.enum(CHAT_ORGANIZER_POLICIES, { error: 'chatOrganizerPolicy must be one of default, peer, A, B' }),
    ],
    flag(CHAT_WEB_SOURCES_SETTING_KEY),
    flag(CHAT_SEAT_WEB_SEARCH_SETTING_KEY),
    flag(EXPERIMENTAL_VENDORS_SETTING_KEY),
  ])

  return z.strictObject({ key: z.string().min(1), value: jsonValue }).check((input) => {
    const { key, value } = input.value
    const checked = valueRules.get(key)?.safeParse(value)
    // A rule may tidy the value, such as blanks around a model's name.
    if (checked?.success) input.value = { key, value: jsonValue.parse(checked.data) }
    for (const { message, path } of checked?.error?.issues ?? []) {
      // Checks that a caller adds run too, so that a refusal names everything that is wrong.
      input.issues.push({ code: 'custom', message, path: ['value', ...path], input: value, continue: true })
    }
  })
}

/** The window takes its fields from here. */
const appearancePatch = z.strictObject({
  theme: z.enum(['dark', 'light']).optional(),
  language: z.enum(LANGUAGES).optional(),
  /** The root font size in px, or a word of older versions. Every size of type and space follows it. */
  fontSize: z.union([z.enum(['s', 'm', 'l']), z.number().min(11).max(16).multipleOf(0.5)]).optional(),
  showPrompts: z.boolean().optional(),
  /** Answers open with their detail. */
  answerDetail: z.boolean().optional(),
  /** The basis panel stands beside the answer, where there is room for it. */
  basisPanel: z.boolean().optional(),
})

const notificationsPatch = z.strictObject({
  needsYou: z.boolean().optional(),
  needsAnswer: z.boolean().optional(),
  needsApproval: z.boolean().optional(),
  rateLimit: z.boolean().optional(),
  nameOnly: z.boolean().optional(),
})

const EMPTY_PATCH = 'settings patch must not be empty'

const settingsPatchSchema = z.discriminatedUnion('key', [
  z.strictObject({
    key: z.literal(APPEARANCE_SETTING_KEY),
    patch: appearancePatch.refine(changesSomething, EMPTY_PATCH),
  }),
  z.strictObject({
    key: z.literal('notifications'),
    patch: notificationsPatch.refine(changesSomething, EMPTY_PATCH),
  }),
])

const writableKeys: ReadonlySet<string> = new Set(SETTINGS_SET_KEYS)

export const settingsIpcSchemas = {
  'settings.get': z.strictObject({
    key: z.enum(SETTINGS_GET_KEYS, { error: 'this settings key is not readable in this edition' }),
  }),
  'settings.set': createSettingsSetSchema(profileSchema).refine(({ key }) => writableKeys.has(key), {
    error: 'this settings key is not writable in this edition',
    path: ['key'],
  }),
  'settings.patch': settingsPatchSchema,
} as const

function flag(key: string): [string, z.ZodType] {
  return [key, z.boolean({ error: `${key} must be boolean` })]
}

function isCapByVendor(value: unknown): boolean {
  if (!isRecord(value)) return false
  return Object.entries(value).every(([vendor, cap]) => isSeatVendor(vendor) && validApiSpendCapUsd(cap))
}

function changesSomething(patch: Readonly<Record<string, unknown>>): boolean {
  return Object.values(patch).some((value) => value !== undefined)
}
