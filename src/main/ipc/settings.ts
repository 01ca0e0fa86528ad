/** The requests about settings. */
import type { SettingsService } from '../stores/settings'
import type { HandleRequest } from './answer-channel'

export function registerSettingsIpc(handle: HandleRequest, settings: SettingsService): void {
  handle('settings.get', ({ key }) => settings.get(key))
  handle('settings.set', ({ key, value }) => {
    // The write comes before the answer, so if it throws, the request fails and the window is not
    // told that the value was saved.
    settings.set(key, value)
    return { saved: true } as const
  })
  handle('settings.patch', ({ key, patch }) => settings.patch(key, patch))
}
