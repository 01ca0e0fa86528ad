/** The strict schema of every request channel: nothing reaches an operation that has not passed its own. */
import type { z } from 'zod'
import type { IpcInvokeChannel } from './channels'
import { chatIpcSchemas } from './inputs/chat'
import {
  consentAcceptInputSchema,
  consentRevokeInputSchema,
  consentStatusInputSchema,
} from './inputs/consent'
import { credentialIpcSchemas } from './inputs/credentials'
import { desktopIpcSchemas, pagingIpcSchemas } from './inputs/desktop'
import { emptyInput } from './inputs/fields'
import { settingsIpcSchemas } from './inputs/settings'
import { dataIpcSchemas, syncIpcSchemas } from './inputs/sync'

export const ipcInvokeSchemas = {
  ...chatIpcSchemas,
  ...settingsIpcSchemas,
  ...credentialIpcSchemas,
  ...desktopIpcSchemas,
  ...pagingIpcSchemas,
  'modelCatalog.state': emptyInput,
  'modelCatalog.check': emptyInput,
  'modelCatalog.acknowledge': emptyInput,
  'consent.status': consentStatusInputSchema,
  'consent.accept': consentAcceptInputSchema,
  'consent.revoke': consentRevokeInputSchema,
  ...syncIpcSchemas,
  ...dataIpcSchemas,
} as const satisfies Record<IpcInvokeChannel, z.ZodType>

/** What each request channel takes. */
export type IpcInputs = { [Channel in IpcInvokeChannel]: z.output<(typeof ipcInvokeSchemas)[Channel]> }

const schemas: { readonly [Channel in IpcInvokeChannel]: z.ZodType<IpcInputs[Channel]> } = ipcInvokeSchemas

/** The checked input of a request. Throws an error whose message is the JSON list of what is wrong with it. */
export function parseInput<Channel extends IpcInvokeChannel>(
  channel: Channel,
  raw: unknown,
): IpcInputs[Channel] {
  return schemas[channel].parse(raw)
}
