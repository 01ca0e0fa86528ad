/** How any corner of the window asks the frame for the settings page. */

/** In the order of the page's navigation. */
export const SETTINGS_SECTIONS = ['apiKeys', 'chat', 'sync', 'appearance', 'about'] as const
export type SettingsSection = (typeof SETTINGS_SECTIONS)[number]

export const OPEN_SETTINGS_EVENT = 'kestrane:open-settings'

declare global {
  interface WindowEventMap {
    [OPEN_SETTINGS_EVENT]: CustomEvent<{ readonly section?: unknown } | null>
  }
}

export function isSettingsSection(value: unknown): value is SettingsSection {
  return SETTINGS_SECTIONS.some((section) => section === value)
}

export function requestOpenSettings(section: SettingsSection): void {
  window.dispatchEvent(new CustomEvent(OPEN_SETTINGS_EVENT, { detail: { section } }))
}
