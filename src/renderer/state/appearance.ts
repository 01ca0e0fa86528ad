/** The window's theme, language and size: how the stored record reads, and how it is put on the page. */
import { isRecord } from '../../shared/basics/is-record'
import { ownValue } from '../../shared/basics/own-value'
import type { IpcInputs } from '../../shared/ipc/inputs'
import { APPEARANCE_SETTING_KEY, notificationLanguage } from '../../shared/settings'
import { persistedRendererTheme, RENDERER_THEME_QUERY_KEY } from '../../shared/theme'
import { i18n } from '../texts/i18n'
import { invoke } from './bridge'

type AppearancePatch = Extract<IpcInputs['settings.patch'], { readonly key: 'appearance' }>['patch']

/** Every field that can be stored, so that a new one begins in the schema of the request. */
export type AppearanceSettings = {
  readonly [Field in keyof AppearancePatch]-?: Exclude<AppearancePatch[Field], LegacySize | undefined>
}

export const MIN_ROOT_PX = 11
export const MAX_ROOT_PX = 16
export const ROOT_PX_STEP = 0.5
export const DEFAULT_ROOT_PX = 12.5

/** The sizes that older versions stored as words. */
type LegacySize = 's' | 'm' | 'l'
const LEGACY_ROOT_PX: Readonly<Record<LegacySize, number>> = Object.freeze({ s: 11.5, m: 12.5, l: 14 })

/** Sent on the window with each appearance that is applied. */
export const APPEARANCE_EVENT = 'kestrane:appearance'

declare global {
  interface WindowEventMap {
    [APPEARANCE_EVENT]: CustomEvent<AppearanceSettings>
  }
}

export function rootPixelsFrom(stored: unknown): number {
  if (typeof stored === 'string') return ownValue(LEGACY_ROOT_PX, stored) ?? DEFAULT_ROOT_PX
  if (typeof stored !== 'number' || !Number.isFinite(stored)) return DEFAULT_ROOT_PX
  return Math.min(MAX_ROOT_PX, Math.max(MIN_ROOT_PX, Math.round(stored / ROOT_PX_STEP) * ROOT_PX_STEP))
}

/** A field that is missing or unfit reads as its default: dark, English, 12.5 px, prompts shown, all else folded. */
export function appearanceFrom(stored: unknown): AppearanceSettings {
  const fields = isRecord(stored) ? stored : {}
  return {
    theme: persistedRendererTheme(stored) ?? 'dark',
    language: notificationLanguage(stored),
    fontSize: rootPixelsFrom(fields['fontSize']),
    showPrompts: fields['showPrompts'] !== false,
    answerDetail: fields['answerDetail'] === true,
    basisPanel: fields['basisPanel'] === true,
  }
}

/** The size to store in place of one that is missing or off the scale. Where no record is stored, none is begun. */
export function fontSizeWriteBack(stored: unknown): number | undefined {
  if (!isRecord(stored)) return undefined
  const size = rootPixelsFrom(stored['fontSize'])
  return size === stored['fontSize'] ? undefined : size
}

export function previewRootPixels(size: number): void {
  document.documentElement.style.fontSize = `${size}px`
}

export function applyAppearance(appearance: AppearanceSettings): void {
  const root = document.documentElement
  root.lang = appearance.language
  root.dataset['theme'] = appearance.theme
  previewRootPixels(rootPixelsFrom(appearance.fontSize))
  root.dataset['showPrompts'] = String(appearance.showPrompts)
  if (i18n.language !== appearance.language) void i18n.changeLanguage(appearance.language)
  window.dispatchEvent(new CustomEvent(APPEARANCE_EVENT, { detail: appearance }))
}

/** The main process writes the stored theme into the page's address, so that the first paint has it. */
export function applyThemeOfAddress(): void {
  const theme = new URLSearchParams(location.search).get(RENDERER_THEME_QUERY_KEY)
  document.documentElement.dataset['theme'] = appearanceFrom({ theme }).theme
}

export async function readAppearance(): Promise<AppearanceSettings> {
  return appearanceFrom(await invoke('settings.get', { key: APPEARANCE_SETTING_KEY }))
}

/** Stores the fields and answers the whole appearance as it is stored now. */
export async function saveAppearance(patch: Partial<AppearanceSettings>): Promise<AppearanceSettings> {
  return appearanceFrom(await invoke('settings.patch', { key: APPEARANCE_SETTING_KEY, patch }))
}

/** Puts the stored appearance on the page, and mends its size in the file. */
export async function restoreAppearance(): Promise<AppearanceSettings> {
  const stored = await invoke('settings.get', { key: APPEARANCE_SETTING_KEY })
  const appearance = appearanceFrom(stored)
  applyAppearance(appearance)
  const fontSize = fontSizeWriteBack(stored)
  if (fontSize !== undefined) await saveAppearance({ fontSize })
  return appearance
}
