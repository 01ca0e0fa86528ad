/** All that the window's first frame does without. The build makes one script of it. */
export { FirstRunHost } from '../consent/first-run-host'
export { ChatBasisPanel } from '../room/basis/basis-panel'
export { ShownQuestion } from '../room/stream/shown-question'
export { SettingsPage } from '../settings/settings-page'
