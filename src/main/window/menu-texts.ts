/** The words of the application menu. */
import type { Language } from '../../shared/question/vocabulary'

/**
 * The English texts define which keys exist. A `{{name}}` in a text is filled in by `menuText`.
 */
const EN = {
  about: 'About {{name}}',
  settings: 'Settings…',
  services: 'Services',
  hide: 'Hide {{name}}',
  hideOthers: 'Hide Others',
  unhide: 'Show All',
  quit: 'Quit {{name}}',
  edit: 'Edit',
  undo: 'Undo',
  redo: 'Redo',
  cut: 'Cut',
  copy: 'Copy',
  paste: 'Paste',
  selectAll: 'Select All',
  view: 'View',
  reload: 'Reload',
  forceReload: 'Force Reload',
  toggleDevTools: 'Toggle Developer Tools',
  resetZoom: 'Actual Size',
  zoomIn: 'Zoom In',
  zoomOut: 'Zoom Out',
  togglefullscreen: 'Toggle Full Screen',
  window: 'Window',
  minimize: 'Minimize',
  zoom: 'Zoom',
  close: 'Close Window',
  front: 'Bring All to Front',
  help: 'Help',
  helpItem: '{{name}} Help',
  privacy: 'Privacy Policy',
  terms: 'Terms of Service',
} as const

export type MenuTextKey = keyof typeof EN

/**
 * The type demands a text for every English key, so a key added there does not compile until it is
 * translated here.
 */
const ZH: Readonly<Record<MenuTextKey, string>> = {
  about: '关于 {{name}}',
  settings: '设置…',
  services: '服务',
  hide: '隐藏 {{name}}',
  hideOthers: '隐藏其他',
  unhide: '全部显示',
  quit: '退出 {{name}}',
  edit: '编辑',
  undo: '撤销',
  redo: '重做',
  cut: '剪切',
  copy: '复制',
  paste: '粘贴',
  selectAll: '全选',
  view: '显示',
  reload: '重新载入',
  forceReload: '强制重新载入',
  toggleDevTools: '开发者工具',
  resetZoom: '实际大小',
  zoomIn: '放大',
  zoomOut: '缩小',
  togglefullscreen: '切换全屏',
  window: '窗口',
  minimize: '最小化',
  zoom: '缩放',
  close: '关闭窗口',
  front: '前置全部窗口',
  help: '帮助',
  helpItem: '{{name}} 帮助',
  privacy: '隐私政策',
  terms: '服务条款',
}

const TEXTS: Readonly<Record<Language, Readonly<Record<MenuTextKey, string>>>> = { en: EN, zh: ZH }

export function menuText(language: Language, key: MenuTextKey, name: string): string {
  // The name is given as a function because `replace` would read signs such as `$&` in a plain
  // string as patterns. Only the first `{{name}}` is replaced, so a text can hold one at most.
  // With the name "Demo", `quit` becomes "Quit Demo" in English.
  return TEXTS[language][key].replace('{{name}}', () => name)
}
