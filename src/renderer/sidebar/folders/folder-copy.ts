/** What the sidebar says about folders, in both languages. */
import { ipcErrorLanguage } from '../../../shared/ipc/failure'

/**
 * Sets the shape for both languages, since `FolderCopy` is derived from it. The limits 80 and 500
 * are plain text here and in `ZH`, so a changed limit must be edited in both.
 */
const EN = {
  folders: 'Folders',
  unfiled: 'Unfiled',
  groups: { today: 'Today', yesterday: 'Yesterday', last7days: 'Previous 7 days', earlier: 'Earlier' },
  newFolder: 'New folder',
  createTitle: 'New folder',
  renameTitle: 'Rename folder',
  nameLabel: 'Folder name',
  nameInvalid: 'Enter a name of up to 80 characters',
  moveTo: 'Move to…',
  removeFromFolder: 'Remove from folder',
  rename: 'Rename',
  deleteFolder: 'Delete folder',
  deleteTitle: (name: string) => `Delete folder “${name}”?`,
  deleteBody: (count: number) =>
    `The ${count} questions inside will not be deleted. They go back to Unfiled.`,
  cancel: 'Cancel',
  selected: (count: number) => `${count} selected`,
  clearSelection: 'Clear',
  degradedNewer:
    "The folder data comes from a newer version and can't be changed for now. Every question is shown under Unfiled.",
  degradedCorrupt:
    "The folder data couldn't be read and a copy was set aside. Every question is shown under Unfiled.",
  saveFailed: "Couldn't save. Please try again.",
  folderLimit: 'You can have up to 500 folders.',
}

/**
 * Without `as const` the entries have type string, which lets `ZH` hold other words under the same
 * keys. `Readonly` is shallow and does not cover the entries of `groups`.
 */
export type FolderCopy = Readonly<typeof EN>

/**
 * The annotation makes a missing key a type error, and gives `name` and `count` below their types.
 */
const ZH: FolderCopy = {
  folders: '文件夹',
  unfiled: '未归类',
  groups: { today: '今天', yesterday: '昨天', last7days: '近 7 天', earlier: '更早' },
  newFolder: '新建文件夹',
  createTitle: '新建文件夹',
  renameTitle: '重命名文件夹',
  nameLabel: '文件夹名称',
  nameInvalid: '名称不能为空，最多 80 个字',
  moveTo: '移到…',
  removeFromFolder: '移出文件夹',
  rename: '重命名',
  deleteFolder: '删除文件夹',
  deleteTitle: (name) => `删除文件夹「${name}」？`,
  deleteBody: (count) => `里面的 ${count} 个问题不会被删除，会回到「未归类」。`,
  cancel: '取消',
  selected: (count) => `已选 ${count} 项`,
  clearSelection: '取消选择',
  degradedNewer: '文件夹数据来自更新的版本，暂时无法修改；问题都显示在「未归类」。',
  degradedCorrupt: '文件夹数据无法读取，已另存一份；问题都显示在「未归类」。',
  saveFailed: '没能保存，请再试一次。',
  folderLimit: '最多 500 个文件夹。',
}

/**
 * Any answer other than 'zh' gives English.
 */
export function folderCopyFor(language: string | undefined): FolderCopy {
  return ipcErrorLanguage(language) === 'zh' ? ZH : EN
}

/**
 * Takes the `code` of a failed `FolderResult`. That is undefined when the failure carried none,
 * and then, as for any code not listed, the general line is used: with `EN`, 'folder_limit' gives
 * "You can have up to 500 folders." and undefined gives "Couldn't save. Please try again." The
 * cases are plain strings, so a misspelt one compiles and silently falls to the default.
 */
export function folderErrorLine(code: string | undefined, copy: FolderCopy): string {
  switch (code) {
    case 'folder_limit':
      return copy.folderLimit
    case 'folder_name_invalid':
      return copy.nameInvalid
    case 'folders_format_newer':
      return copy.degradedNewer
    default:
      return copy.saveFailed
  }
}
