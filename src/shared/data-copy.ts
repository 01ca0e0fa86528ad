/**
 * The texts of exporting and clearing: "export." and "clear." for the main process's panel and boxes, "ui." for
 * the settings. They name each other's buttons, so they stand in one table.
 */
import { fillPlaceholders } from './basics/fill-placeholders'
import type { Language } from './question/vocabulary'

/** The wording of an approved text is not to be changed without a new approval. */
type Entry = Readonly<Record<Language, string>> & { readonly origin: 'drafted' | 'approved' }

/**
 * Some texts quote a button by its label, and the compiler does not check that they agree. "Clear
 * everything" stands in `clear.confirmClear` and again in `clear.step2.detail`, "Export my data"
 * in `ui.export.button` and in `clear.step1.detail`, and the same goes for the Chinese. Since
 * `clear.step2.detail` is approved wording, relabelling the confirm button touches an approved
 * text as well. `satisfies` checks that each entry has a text for every language and an origin,
 * while `as const` keeps the literal keys and texts. Both halves of an entry must use the same
 * placeholder names, as `{n}` and `{m}` do in `ui.export.partial`.
 */
const DATA_COPY = {
  'export.fileNamePrefix': { en: 'my-data-export', zh: '我的数据导出', origin: 'drafted' },
  'export.title': { en: 'Export my data', zh: '导出我的数据', origin: 'drafted' },
  'export.message': {
    en: 'The exported file is plain text (not encrypted) and contains all of your conversations. It does not contain your saved API keys. Keep it somewhere you trust and do not share it casually.',
    zh: '导出的文件是明文（未加密），包含你的全部对话，不包含已保存的 API Key。请保存在你信任的地方，不要随意分享。',
    origin: 'drafted',
  },
  'clear.cancel': { en: 'Cancel', zh: '取消', origin: 'drafted' },
  'clear.continue': { en: 'Continue', zh: '继续', origin: 'drafted' },
  'clear.confirmClear': { en: 'Clear everything', zh: '确认清除', origin: 'drafted' },
  'clear.deleteKeys': {
    en: 'Also delete my saved API keys',
    zh: '同时删除已保存的 API Key',
    origin: 'drafted',
  },
  'clear.step1.message': { en: 'Clear all data?', zh: '清除全部数据？', origin: 'drafted' },
  'clear.step1.detail': {
    en: 'This deletes all conversations, settings, consent records and logs on this Mac. It cannot be undone. If you have used iCloud sync: copies in iCloud are not deleted, and turning sync on again brings them back. To keep your conversations, cancel and use "Export my data" first.',
    zh: '这会删除这台 Mac 上的全部对话、设置、同意记录和日志，无法撤销。如果你开过 iCloud 同步：iCloud 里的副本不会被删，重新打开同步会拉回来。想保留对话，请先取消，再使用「导出我的数据」。',
    origin: 'drafted',
  },
  'clear.step2.message': { en: 'Final confirmation', zh: '最后确认', origin: 'drafted' },
  'clear.step2.detail': {
    en: 'As soon as you click "Clear everything" the clearing starts, and the app restarts when it is done. If you turn iCloud sync on again later, the conversations it brings back can only be viewed on this Mac.',
    zh: '点击「确认清除」后会立即开始清除，完成后应用会重新启动。如果以后重新打开 iCloud 同步，拉回来的对话在这台 Mac 上只能查看。',
    origin: 'approved',
  },
  'clear.exportFailed.message': { en: 'The export did not finish', zh: '导出没有完成', origin: 'drafted' },
  'clear.exportFailed.detail': {
    en: 'Your conversations are not backed up. Do you still want to clear all data?',
    zh: '你的对话还没有备份。仍然要清除全部数据吗？',
    origin: 'drafted',
  },
  'clear.exportFailed.clearAnyway': { en: 'Clear anyway', zh: '仍然清除', origin: 'drafted' },
  'clear.configRejected': {
    en: 'The configuration was not acceptable. Nothing was deleted.',
    zh: '配置不合格，未执行任何删除。',
    origin: 'drafted',
  },
  'ui.title': { en: 'My data', zh: '我的数据', origin: 'drafted' },
  'ui.description': {
    en: 'Export your conversations to a file, or clear all data on this Mac.',
    zh: '把对话导出成一个文件，或清除这台 Mac 上的全部数据。',
    origin: 'drafted',
  },
  'ui.export.button': { en: 'Export my data', zh: '导出我的数据', origin: 'drafted' },
  'ui.export.hint': {
    en: 'The exported file is plain text and contains all of your conversations.',
    zh: '导出的文件是明文，包含你的全部对话。',
    origin: 'drafted',
  },
  'ui.clear.button': { en: 'Clear all data and keys', zh: '清除全部数据与 Key', origin: 'drafted' },
  'ui.clear.hint': {
    en: 'Deletes conversations, settings, consent records and logs, and can delete saved keys too. It cannot be undone. If you have used iCloud sync: copies in iCloud are not deleted, and turning sync on again brings them back.',
    zh: '会删除对话、设置、同意记录和日志，可同时删除已保存的 Key。无法撤销。如果你开过 iCloud 同步：iCloud 里的副本不会被删，重新打开同步会拉回来。',
    origin: 'drafted',
  },
  'ui.working': { en: 'Working…', zh: '正在处理……', origin: 'drafted' },
  'ui.export.done': { en: 'Exported {n} conversation(s).', zh: '已导出 {n} 段对话。', origin: 'drafted' },
  'ui.export.partial': {
    en: 'Exported {n} conversation(s); {m} could not be exported.',
    zh: '已导出 {n} 段对话，另有 {m} 段没能导出。',
    origin: 'drafted',
  },
  'ui.export.failed': { en: 'The export did not finish.', zh: '导出没有完成。', origin: 'drafted' },
  'ui.export.blocked': {
    en: 'A clear has not finished, so exporting is not possible now. Retry the clear or quit the app.',
    zh: '清除尚未完成，现在不能导出。请先重试清除或退出应用。',
    origin: 'drafted',
  },
  'ui.clear.done': {
    en: 'Cleared. The app is about to restart.',
    zh: '已清除，应用即将重新启动。',
    origin: 'drafted',
  },
  'ui.clear.partial': {
    en: 'The clear did not finish completely and will continue at the next start. You can try again or quit the app.',
    zh: '清除没有全部完成，下次启动会接着做。你可以再试一次，或退出应用。',
    origin: 'drafted',
  },
  'ui.clear.failed': {
    en: 'The clear could not start. Nothing was deleted.',
    zh: '没能开始清除，没有删除任何数据。',
    origin: 'drafted',
  },
  'ui.clear.stopTimedOut': {
    en: 'Could not confirm that chat has stopped. Nothing was deleted. Quit and reopen the app, then try again.',
    zh: '无法确认聊天已停止，没有删除任何数据；请退出并重新打开应用后再试。',
    origin: 'drafted',
  },
  'ui.clear.busy': {
    en: 'Another export or clear is running. Try again in a moment.',
    zh: '另一个导出或清除正在进行，请稍后再试。',
    origin: 'drafted',
  },
  'ui.error': {
    en: 'Something went wrong. Please try again.',
    zh: '这次操作出错了，请再试一次。',
    origin: 'drafted',
  },
} as const satisfies Record<string, Entry>

/**
 * Taken from the table itself, so a new entry is a valid key at once and a misspelt or removed one
 * fails to compile where it is used. Annotating the table as a plain record instead of using
 * `satisfies` would widen this to any string.
 */
export type DataCopyKey = keyof typeof DATA_COPY

/**
 * Not tied to a key: the compiler does not notice when a text's placeholder gets no value or when
 * a name is misspelt.
 */
export type DataCopyParams = Readonly<Record<string, string | number>>

/**
 * With `ui.export.partial`, "en" and `{ n: 3, m: 1 }` this gives "Exported 3 conversation(s); 1
 * could not be exported." A count of 0 is filled in as "0", because only a missing value leaves
 * the placeholder standing; without params the reader would see "{n}" itself. Values that the text
 * has no placeholder for are ignored. "this Mac" comes back as written, since no wording for other
 * systems is applied here.
 */
export function dataCopy(key: DataCopyKey, language: Language, params: DataCopyParams = {}): string {
  // No fallback is needed while key and language keep to their types. A string cast to a key that
  // the table lacks would throw here, at the reading of the language. Each text is gone through
  // once, so braces inside a value are not filled in turn.
  return fillPlaceholders(DATA_COPY[key][language], params)
}
