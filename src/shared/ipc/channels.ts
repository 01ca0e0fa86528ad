/**
 * The names under which the window and the main process reach each other. On a request channel the window
 * asks and the main process answers once; on a push channel the main process sends and the window listens.
 */

export const IPC_INVOKE_CHANNELS = Object.freeze({
  attachmentsPick: 'attachments.pick',
  settingsGet: 'settings.get',
  settingsSet: 'settings.set',
  settingsPatch: 'settings.patch',
  credentialsStatus: 'credentials.status',
  credentialsSet: 'credentials.set',
  credentialsClear: 'credentials.clear',
  systemIdentity: 'system.identity',
  appRelaunch: 'app.relaunch',
  shellOpen: 'shell.open',
  modelCatalogState: 'modelCatalog.state',
  modelCatalogCheck: 'modelCatalog.check',
  modelCatalogAcknowledge: 'modelCatalog.acknowledge',
  chatList: 'chat.list',
  chatListPage: 'chat.listPage',
  chatGet: 'chat.get',
  chatAsk: 'chat.ask',
  chatInterject: 'chat.interject',
  chatInterruptNow: 'chat.interruptNow',
  chatSwitchSeat: 'chat.switchSeat',
  chatStop: 'chat.stop',
  chatContinueCheck: 'chat.continueCheck',
  chatWrapUp: 'chat.wrapUp',
  chatFolderList: 'chat.folderList',
  chatFolderCreate: 'chat.folderCreate',
  chatFolderRename: 'chat.folderRename',
  chatFolderDelete: 'chat.folderDelete',
  chatFolderMove: 'chat.folderMove',
  chatFolderSetCollapsed: 'chat.folderSetCollapsed',
  chatDelete: 'chat.delete',
  chatSeats: 'chat.seats',
  chatPrepareMaterials: 'chat.prepareMaterials',
  chatAnswerImages: 'chat.answerImages',
  perfMark: 'perf.mark',
  consentAccept: 'consent.accept',
  consentRevoke: 'consent.revoke',
  consentStatus: 'consent.status',
  dataClearAll: 'data.clearAll',
  dataExportAll: 'data.exportAll',
  syncAcceptAccount: 'sync.acceptAccount',
  syncSetEnabled: 'sync.setEnabled',
  syncStatus: 'sync.status',
  syncSyncNow: 'sync.syncNow',
} as const)

export type IpcInvokeChannel = (typeof IPC_INVOKE_CHANNELS)[keyof typeof IPC_INVOKE_CHANNELS]

export const IPC_PUSH_CHANNELS = Object.freeze({
  modelCatalogUpdated: 'modelCatalog.updated',
  chatEvent: 'chat.event',
  chatUpdated: 'chat.updated',
  chatStream: 'chat.stream',
  appMenuOpenSettings: 'appMenu.openSettings',
} as const)

/** The push of the consent service: vendors that the user has yet to be asked about. */
export const REQUIRED_PUSH = 'consent.required'

/** Every push that the window can listen to. */
const WINDOW_PUSH_CHANNELS = Object.freeze({
  ...IPC_PUSH_CHANNELS,
  consentRequired: REQUIRED_PUSH,
} as const)

export type IpcPushChannel = (typeof WINDOW_PUSH_CHANNELS)[keyof typeof WINDOW_PUSH_CHANNELS]

const INVOKE_NAMES: ReadonlySet<string> = new Set(Object.values(IPC_INVOKE_CHANNELS))
const PUSH_NAMES: ReadonlySet<string> = new Set(Object.values(WINDOW_PUSH_CHANNELS))

export function isInvokeChannel(name: string): name is IpcInvokeChannel {
  return INVOKE_NAMES.has(name)
}

export function isPushChannel(name: string): name is IpcPushChannel {
  return PUSH_NAMES.has(name)
}
