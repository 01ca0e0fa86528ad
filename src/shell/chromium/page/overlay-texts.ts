/** The overlay's own words. Everything else it shows comes from the application. */
import type { PanelProblem } from './overlay-messages'

/**
 * Holds the overlay's fixed wording in Chinese and English and picks one set by language tag. The
 * type makes both sets complete, down to one sentence for each panel problem, so a new problem
 * kind needs a text in both before the code compiles.
 */
export type OverlayTexts = {
  /**
   * Used as the accessible name of the menu button and of the menu bar.
   */
  readonly menu: string
  readonly ok: string
  readonly cancel: string
  /**
   * Labels the confirming button, and names the panel when it has no title; `choose` does the same
   * for folders.
   */
  readonly save: string
  readonly choose: string
  readonly saveAs: string
  readonly where: string
  readonly enclosingFolder: string
  readonly emptyFolder: string
  readonly newFolder: string
  readonly newFolderName: string
  readonly create: string
  readonly replace: string
  /**
   * Must contain `{name}`, which the path panel replaces with the name of the existing file.
   */
  readonly replaceQuestion: string
  readonly replaceDetail: string
  readonly problems: Readonly<Record<PanelProblem, string>>
}

export function overlayTexts(language: string): OverlayTexts {
  // Tests only the start, ignoring case: `zh-CN` and `ZH-Hant` give Chinese, and everything else,
  // an empty tag included, gives English.
  return language.toLowerCase().startsWith('zh')
    ? {
        menu: '菜单',
        ok: '好',
        cancel: '取消',
        save: '存储',
        choose: '选取',
        saveAs: '名称：',
        where: '位置：',
        enclosingFolder: '上层文件夹',
        emptyFolder: '这个文件夹是空的',
        newFolder: '新建文件夹',
        newFolderName: '新文件夹的名称',
        create: '创建',
        replace: '替换',
        replaceQuestion: '“{name}”已存在。要替换它吗？',
        replaceDetail: '替换会覆盖它现在的内容。',
        problems: {
          'folder-missing': '找不到这个文件夹。',
          'folder-exists': '已有同名的文件或文件夹。',
          'name-invalid': '请输入不含“/”的名称。',
          'not-allowed': '没有权限使用这个文件夹。',
        },
      }
    : {
        menu: 'Menu',
        ok: 'OK',
        cancel: 'Cancel',
        save: 'Save',
        choose: 'Choose',
        saveAs: 'Save as:',
        where: 'Where:',
        enclosingFolder: 'Enclosing folder',
        emptyFolder: 'This folder is empty',
        newFolder: 'New Folder',
        newFolderName: 'Name of the new folder',
        create: 'Create',
        replace: 'Replace',
        replaceQuestion: '“{name}” already exists. Do you want to replace it?',
        replaceDetail: 'Replacing it overwrites its current contents.',
        problems: {
          'folder-missing': 'This folder was not found.',
          'folder-exists': 'A file or folder of that name already exists.',
          'name-invalid': 'Please enter a name without “/”.',
          'not-allowed': 'You have no permission to use this folder.',
        },
      }
}
