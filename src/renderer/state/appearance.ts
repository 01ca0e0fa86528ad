/** The window's theme, language and size, and what the user keeps open in it: how they are stored, shown and changed. */
import { create } from 'zustand'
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

/** The appearance of the page. Components that depend on it read it here, and so hear of each change. */
export const useAppearance = create<AppearanceSettings>(() => appearanceFrom(undefined))

export function previewRootPixels(size: number): void {
  document.documentElement.style.fontSize = `${size}px`
}

export function applyAppearance(changed: Partial<AppearanceSettings>): void {
  const appearance = { ...useAppearance.getState(), ...changed }
  const root = document.documentElement
  root.lang = appearance.language
  root.dataset['theme'] = appearance.theme
  previewRootPixels(appearance.fontSize)
  root.dataset['showPrompts'] = String(appearance.showPrompts)
  if (i18n.language !== appearance.language) void i18n.changeLanguage(appearance.language)
  useAppearance.setState(appearance)
}

/** The main process writes the stored theme into the page's address, so that the first paint has it. */
export function applyThemeOfAddress(): void {
  const theme = new URLSearchParams(location.search).get(RENDERER_THEME_QUERY_KEY)
  applyAppearance({ theme: appearanceFrom({ theme }).theme })
}

/** Puts the stored appearance on the page, and mends its size in the file. */
export async function restoreAppearance(): Promise<void> {
  const stored = await invoke('settings.get', { key: APPEARANCE_SETTING_KEY })
  applyAppearance(appearanceFrom(stored))
  const fontSize = fontSizeWriteBack(stored)
  if (fontSize === undefined) return
  storeAppearance({ fontSize }).catch(() => {
    // It reads the same the next time.
  })
}

/** Shows the changed fields once they are stored. */
export async function changeAppearance(changed: Partial<AppearanceSettings>): Promise<void> {
  await storeAppearance(changed)
  applyAppearance(changed)
}

/**
 * What the user finds open in later answers and after a restart, until it is folded: the basis panel that its own button
 * opened, and every answer's detail for those who once kept that open. Nothing turns the latter on any more.
 */
export function keepOpen(part: 'answerDetail' | 'basisPanel', open: boolean): void {
  if (useAppearance.getState()[part] === open) return
  applyAppearance({ [part]: open })
  storeAppearance({ [part]: open }).catch(() => {
    // It stays as the user left it for as long as the window is there.
  })
}

function storeAppearance(patch: Partial<AppearanceSettings>): Promise<unknown> {
  return invoke('settings.patch', { key: APPEARANCE_SETTING_KEY, patch })
}
