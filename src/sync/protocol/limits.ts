/** The fixed numbers of the line protocol. Sizes are UTF-8 bytes, and a line's size includes its line feed. */

export const PROTOCOL_VERSION = 1
export const MAX_LINE_BYTES = 16_777_216
export const MAX_ID_BYTES = 64
export const MAX_MESSAGE_BYTES = 64
export const MAX_PUSH_FRAME_BYTES = 1_048_576
export const MAX_PUSH_RECORDS = 100
export const MAX_FETCH_REFS = 8
/** The longest push request that holds no record. */
const PUSH_FRAME_OVERHEAD_BYTES = 178
/** A record must fit into one push frame. */
export const MAX_RECORD_WIRE_BYTES = MAX_PUSH_FRAME_BYTES - PUSH_FRAME_OVERHEAD_BYTES
