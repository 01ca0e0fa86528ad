export type StoreLog = (message: string, fields: Readonly<Record<string, unknown>>) => void
