/** The envelope in which every record travels, and references to records. */

export type CloudRecordRef = { readonly recordType: string; readonly recordName: string }

export type CloudRecord = CloudRecordRef & { readonly fields: Readonly<Record<string, unknown>> }

/** The reference alone, without whatever else the object holds. */
export function refOf({ recordType, recordName }: CloudRecordRef): CloudRecordRef {
  return { recordType, recordName }
}

/** A reference as the key of a map; it never goes on the wire. */
export function refKey({ recordType, recordName }: CloudRecordRef): string {
  return `${recordType}/${recordName}`
}
