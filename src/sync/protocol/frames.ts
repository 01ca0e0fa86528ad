/** How long lists are cut into requests. An empty list still makes one request. */
import type { Steps } from '../../core/tasks/steps'
import { CloudError } from './cloud-error'
import type { CloudRecord, CloudRecordRef } from './cloud-record'
import { MAX_FETCH_REFS, MAX_PUSH_RECORDS, MAX_RECORD_WIRE_BYTES } from './limits'

/** Throws "frameTooLarge" for a record that fits no frame. In steps, since hundreds of bodies are measured. */
export function* splitPushRecords(records: readonly CloudRecord[]): Steps<CloudRecord[][]> {
  const frames: CloudRecord[][] = []
  let frame: CloudRecord[] = []
  let used = 0
  for (const record of records) {
    const size = Buffer.byteLength(JSON.stringify(record))
    if (size > MAX_RECORD_WIRE_BYTES) throw new CloudError('serverError', 'frameTooLarge')
    if (frame.length === MAX_PUSH_RECORDS || used + size > MAX_RECORD_WIRE_BYTES) {
      frames.push(frame)
      frame = []
      used = 0
    }
    frame.push(record)
    // With the comma that the next record would need.
    used += size + 1
    yield
  }
  return [...frames, frame]
}

export function chunkRefs(refs: readonly CloudRecordRef[]): CloudRecordRef[][] {
  const count = Math.max(1, Math.ceil(refs.length / MAX_FETCH_REFS))
  return Array.from({ length: count }, (_, index) =>
    refs.slice(index * MAX_FETCH_REFS, (index + 1) * MAX_FETCH_REFS),
  )
}
