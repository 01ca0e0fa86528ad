/** The texts of the sync settings. They name each other's controls, so they stand in one table. */
import { fillPlaceholders, type PlaceholderValues } from '../../../shared/basics/fill-placeholders'
import type { Language } from '../../../shared/question/vocabulary'
import { useLanguage } from '../../texts/i18n'
import { onThisDevice } from '../../texts/labels/platform'

/**
 * Makes one entry of the table from its two texts. The English one comes first and the Chinese one
 * second; both are plain strings, so the compiler does not notice if they are swapped. The inner
 * `as const` keeps `origin` as the literal `'approved'`, while `en` and `zh` stay typed as
 * `string`. `syncCopy` picks a text by the language code, so these two property names have to
 * match the values of `Language`; a language without a property here would fail to compile at that
 * lookup.
 */
const approved = (en: string, zh: string) => ({ en, zh, origin: 'approved' }) as const

/**
 * Many keys are put together elsewhere, so a search for the full key may find nothing:
 * `describeSync` builds `sync.state.*`, `sync.error.*` and `sync.degraded.*` from the status, and
 * `Confirmation` builds the title and button keys. Some texts quote a control by its label:
 * `sync.state.zoneLost` names "Sync to iCloud" and `sync.state.backoff` names "Sync now", in both
 * languages. Whoever renames such a label has to change these sentences too. Placeholders such as
 * `{n}` and `{time}` must be spelled alike in both languages, since one set of values fills either
 * text.
 */
const SYNC_COPY = {
  'sync.nav': approved('Sync', '同步'),
  'sync.title': approved('Sync', '同步'),
  'sync.switch.title': approved('Sync to iCloud', '同步到 iCloud'),
  'sync.switch.hint': approved(
    'With sync on, the content of your conversations and the names, order and filing of your folders are stored in your own iCloud account, and reach your other devices that use it.',
    '开启后，对话内容以及文件夹的名称、顺序和归类会存入你自己的 iCloud 账户，并同步到使用该账户的其他设备。',
  ),
  'sync.switch.hintShort': approved(
    'Keeps conversations and folders in step with your other devices, through your own iCloud account.',
    '通过你自己的 iCloud 账户，让对话和文件夹与你的其他设备保持一致。',
  ),
  'sync.switch.notApplied': approved(
    'The switch could not be changed. The state below is the one that holds.',
    '没能更改开关。以下是当前的实际状态。',
  ),
  'sync.scope.title': approved('What syncs and what does not', '哪些会同步，哪些不会'),
  'sync.scope.kept': approved(
    "Your saved API keys and the app's settings are not synced.",
    '已保存的 API 密钥和应用设置不会同步。',
  ),
  'sync.scope.limits': approved(
    'A conversation is not synced while it is running, when it is too large, or when it cannot be processed. Such conversations are not listed here.',
    '正在运行、内容过大或无法处理的对话不会同步，这里也不会逐条列出。',
  ),
  'sync.scope.attachments': approved(
    'Attached files are not synced, and their full names are replaced by "Attachment 1", "Attachment 2" and so on. What a conversation quotes from them is synced with it.',
    '附件文件不会同步，完整的文件名会替换为“附件 1”“附件 2”等。对话中引用的附件内容会随对话同步。',
  ),
  'sync.scope.stem': approved(
    'Only the full name is replaced. Where a conversation mentions part of it, such as the name without its extension, that part is synced as written. So is a name of fewer than four characters.',
    '只替换完整的文件名。对话中提到的部分文件名（例如不带扩展名的名称）会按原文同步；不足四个字符的文件名也是如此。',
  ),
  'sync.scope.concurrent': approved(
    'Do not continue the same conversation on two devices at once.',
    '请不要在两台设备上同时继续同一条对话。',
  ),
  'sync.status.loading': approved('Reading the sync status…', '正在读取同步状态…'),
  'sync.status.readFailed': approved('Could not read the sync status.', '没能读取同步状态。'),
  'sync.status.refreshFailed': approved(
    'Could not refresh the sync status; what follows is an earlier reading.',
    '没能刷新同步状态；以下是之前读到的状态。',
  ),
  'sync.request.failed': approved('The request did not finish.', '请求没有完成。'),
  'sync.action.retry': approved('Try again', '重试'),
  'sync.action.working': approved('Working…', '正在处理…'),
  'sync.noAccount.hint': approved(
    'Set up iCloud in System Settings → Apple Account.',
    '在“系统设置 → Apple 账户”里设置 iCloud。',
  ),
  'sync.state.off': approved('Sync is not running.', '同步没有运行。'),
  'sync.state.waiting': approved(
    'Sync is on and is waiting for its first cycle to end.',
    '同步已开启，正在等待第一个周期结束。',
  ),
  'sync.state.ok': approved('The last sync cycle ended without error.', '上一个同步周期已结束，没有出错。'),
  'sync.state.noAccount': approved(
    'No usable iCloud account was found, so nothing is synced.',
    '没有找到可用的 iCloud 账户，因此没有同步。',
  ),
  'sync.state.accountChanged': approved(
    'The iCloud account is different from the one this Mac was syncing with. Nothing is uploaded to the new account until you decide.',
    'iCloud 账户与这台 Mac 之前同步所绑定的账户不同。在你决定之前，不会向新账户上传。',
  ),
  'sync.state.paused': approved(
    'Another device has started a new copy in iCloud. This Mac has paused syncing (it neither uploads nor receives).',
    '另一台设备在 iCloud 里建立了新的副本。这台 Mac 已暂停同步（既不上传也不接收）。',
  ),
  'sync.state.zoneLost': approved(
    'The data synced earlier can no longer be found in iCloud. This Mac has paused syncing (it neither uploads nor receives) and will not upload again on its own. To sync again and upload this Mac\'s conversations, turn "Sync to iCloud" off, then on.',
    'iCloud 里已找不到之前同步的数据。这台 Mac 已暂停同步（既不上传也不接收），不会自动补传。要重新同步并补传这台 Mac 上的对话，请先关闭再打开“同步到 iCloud”。',
  ),
  'sync.state.busy': approved('A sync cycle is running.', '一个同步周期正在进行。'),
  'sync.state.backoff': approved(
    'The previous cycle failed and sync is waiting before it tries again by itself; "Sync now" does not retry during the wait.',
    '上一个周期出错，正在等待一段时间后自动再试；等待期间点“立即同步”不会重试。',
  ),
  'sync.state.error': approved(
    'The last sync cycle failed. Sync will try again by itself.',
    '上一个同步周期出错，稍后会自动再试。',
  ),
  'sync.error.network': approved('Kind: a network problem.', '类型：网络问题。'),
  'sync.error.quota': approved(
    'Kind: iCloud storage is full, or a quota is used up.',
    '类型：iCloud 存储空间或配额不足。',
  ),
  'sync.error.zoneNotFound': approved(
    "Kind: the app's space in iCloud was not found.",
    '类型：找不到本应用在 iCloud 里的空间。',
  ),
  'sync.error.tokenExpired': approved(
    'Kind: the note of how far sync had got has expired.',
    '类型：同步进度的记录已过期。',
  ),
  'sync.error.serverError': approved(
    'Kind: iCloud gave an unexpected answer.',
    '类型：iCloud 返回了意外的结果。',
  ),
  'sync.error.helperUnavailable': approved(
    'Kind: the helper program that talks to iCloud is not installed or not running.',
    '类型：与 iCloud 通信的辅助程序未安装或没有运行。',
  ),
  'sync.error.applyFailed': approved(
    'Kind: what was received could not be saved on this Mac.',
    '类型：收到的内容没能保存到这台 Mac。',
  ),
  'sync.error.none': approved('No specific kind was read.', '没有读到具体类型。'),
  'sync.degraded.corrupt': approved(
    'The local sync record file could not be read, so sync stays off.',
    '本机的同步记录文件读不了，同步保持关闭。',
  ),
  'sync.degraded.newer': approved(
    'The local sync record file comes from a newer version of the app, so sync stays off.',
    '本机的同步记录文件来自更新版本的应用，同步保持关闭。',
  ),
  'sync.needsUpdate': approved(
    'Some synced content comes from a newer version and cannot be read. Update the app to see it.',
    '部分同步内容来自更新的版本，无法读取。请更新应用后查看。',
  ),
  'sync.pending': approved('Waiting to upload: {n} item(s)', '排队等待上传：{n} 项'),
  'sync.tooLarge': approved(
    '{n} conversation(s) were not synced because they are too large.',
    '有 {n} 条对话因内容过大没有同步。',
  ),
  'sync.lastOk.at': approved(
    'The most recent sync cycle in this run that ended without error: {time}',
    '本次运行中最近一次无错误结束的同步周期：{time}',
  ),
  'sync.lastOk.none': approved(
    'No sync cycle in this run has ended without error yet.',
    '本次运行中还没有无错误结束的同步周期。',
  ),
  'sync.action.syncNow': approved('Sync now', '立即同步'),
  'sync.action.accept': approved('Accept the account change…', '接受账户变更…'),
  'sync.accept.title': approved('Accept the account change?', '接受账户变更？'),
  'sync.accept.disclosure': approved(
    'Accepting the account change unconditionally clears the upload queue ({n} item(s) read just now).',
    '接受账户变更会无条件清掉待上传队列（刚才读到 {n} 项）。',
  ),
  'sync.accept.noUpload': approved(
    'The conversations on this Mac stay here. Accepting does not upload them to the new account. Later changes do: a conversation that you continue is uploaded whole, and one that you move, or whose folder you delete, has its title uploaded.',
    '这台 Mac 上的对话会保留在本机；接受变更不会把它们上传到新账户。但之后的改动会上传：继续某个对话，会上传整个对话；移动对话或删除它所在的文件夹，会上传它的标题。',
  ),
  'sync.accept.confirm': approved('Accept', '确认接受'),
  'sync.accept.cancel': approved('Cancel', '取消'),
  'sync.accept.sent': approved(
    'The request to accept was sent. Waiting for the state to change…',
    '已发出接受请求，正在等待状态更新…',
  ),
  'sync.accept.stillChanged': approved('The state is still "account changed".', '状态仍是“账户已变更”。'),
  'sync.enable.title': approved('Turn on iCloud sync?', '开启 iCloud 同步？'),
  'sync.enable.confirm': approved('Turn on sync', '开启同步'),
  'sync.enable.cancel': approved('Cancel', '取消'),
  'sync.description': approved(
    'iCloud sync is optional and off by default. It syncs your conversations into a space of your own iCloud account that belongs to this app.',
    'iCloud 同步是可选功能，默认关闭。开启后，对话会同步到你自己的 iCloud 账户里属于本应用的空间。',
  ),
} as const

/**
 * Derived from the table, so adding an entry is enough to make its key valid. It also guards the
 * keys that are put together from a status: if `SyncView` gained a state without a `sync.state.`
 * text, the template in `describeSync` would no longer fit this type and would not compile. That
 * holds only while the table is declared `as const` without a wider type such as `Record<string,
 * …>`, which would let any key through.
 */
export type SyncCopyKey = keyof typeof SYNC_COPY

/**
 * Needs the language handed in and calls no hook, so it has no tie to rendering; `useSyncCopy`
 * supplies the language. `params` may be left out for a text without placeholders. The type does
 * not link a key to the values it needs, so a caller that forgets `n` for `sync.pending` still
 * compiles.
 */
function syncCopy(key: SyncCopyKey, language: Language, params: PlaceholderValues = {}): string {
  // The wording for the device is settled first and the values are filled in last, so a value is
  // inserted as it is and does not pass through `onThisDevice`. For `sync.pending` in English, `{
  // n: 3 }` turns "Waiting to upload: {n} item(s)" into "Waiting to upload: 3 item(s)".
  return fillPlaceholders(onThisDevice(SYNC_COPY[key][language]), params)
}

/**
 * Call it at the top level of a component, as with any hook. The function it returns is an
 * ordinary one and may be used in loops, conditions and callbacks, as `SyncScope` does when it
 * maps over its keys.
 */
export function useSyncCopy(): (key: SyncCopyKey, params?: PlaceholderValues) => string {
  const language = useLanguage()
  // Bound to the language of this render and created anew on each one. An effect that listed it as
  // a dependency would therefore run again after every render, and a copy kept from an earlier
  // render would go on answering in the language of that time.
  return (key, params) => syncCopy(key, language, params)
}
