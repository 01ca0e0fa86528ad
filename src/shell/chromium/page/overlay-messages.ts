/** What the overlay and this process tell each other. */
import type { MessageBoxOptions } from '../../shell'

/** `command` is the key that the platform's shortcuts use: Command on macOS, Control elsewhere. */
export type Shortcut = {
  /** As in `KeyboardEvent.key`, in lower case. */
  readonly key: string
  readonly command: boolean
  readonly control: boolean
  readonly shift: boolean
  readonly alt: boolean
}

export type ShownItem =
  | { readonly kind: 'separator' }
  /** Keeps the places of the others. */
  | { readonly kind: 'absent' }
  | {
      readonly kind: 'command'
      readonly label: string
      readonly shortcut?: Shortcut
      /** The shortcut as the platform writes it. */
      readonly shortcutText?: string
      /** The browser does it by itself when the keys are pressed. */
      readonly nativeKeys?: true
      /** Also offered where the user opens a context menu: in a field, or on any selected text. */
      readonly edits?: 'field' | 'text'
    }

export type ShownMenu = { readonly label: string; readonly items: readonly ShownItem[] }

/** The place of a chosen item: the menu's position, and the item's within it. */
export type ItemPlace = { readonly menu: number; readonly item: number }

export type ShownBox = Omit<MessageBoxOptions, 'signal'>

export type ShownPanel = {
  /** "save" names one file; "folders" chooses folders that exist. */
  readonly purpose: 'save' | 'folders'
  readonly several: boolean
  readonly title?: string
  readonly message?: string
  readonly name: string
  readonly canCreateFolder: boolean
}

export type Listing = {
  readonly folder: string
  /** Null at the top. */
  readonly parent: string | null
  readonly entries: readonly { readonly name: string; readonly isFolder: boolean }[]
}

export type PanelProblem = 'folder-missing' | 'folder-exists' | 'name-invalid' | 'not-allowed'

export type ToOverlay =
  | { readonly kind: 'menu'; readonly menus: readonly ShownMenu[] }
  | { readonly kind: 'box'; readonly id: number; readonly box: ShownBox }
  | { readonly kind: 'panel'; readonly id: number; readonly panel: ShownPanel; readonly listing: Listing }
  | { readonly kind: 'listing'; readonly id: number; readonly listing: Listing }
  | { readonly kind: 'problem'; readonly id: number; readonly problem: PanelProblem }
  /** A file of that name exists: the panel asks whether to replace it. */
  | { readonly kind: 'exists'; readonly id: number; readonly name: string }
  | {
      readonly kind: 'chooser'
      readonly id: number
      readonly several: boolean
      /** Such as ".png,.jpg"; empty for every file. */
      readonly accept: string
    }
  /** The box, panel or chooser is over. */
  | { readonly kind: 'end'; readonly id: number }

export type FromOverlay =
  | { readonly kind: 'ready' }
  | { readonly kind: 'menu'; readonly place: ItemPlace }
  | {
      readonly kind: 'answer'
      readonly id: number
      readonly response: number
      readonly checkboxChecked: boolean
    }
  | { readonly kind: 'canceled'; readonly id: number }
  | { readonly kind: 'look'; readonly id: number; readonly folder: string }
  | { readonly kind: 'create'; readonly id: number; readonly folder: string; readonly name: string }
  | {
      readonly kind: 'save'
      readonly id: number
      readonly folder: string
      readonly name: string
      readonly replace: boolean
    }
  | { readonly kind: 'folders'; readonly id: number; readonly folders: readonly string[] }
  /** The chosen files are in `shellChosenFiles`. */
  | { readonly kind: 'files'; readonly id: number }
  | { readonly kind: 'resized'; readonly width: number; readonly height: number }
  | { readonly kind: 'visibility' }
  /** The user clicked in the way that opens a link in a tab of its own. */
  | { readonly kind: 'tab-click' }
