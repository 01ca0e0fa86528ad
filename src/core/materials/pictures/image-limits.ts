/** How large an attached picture may be, and how large its copies are. */

export const IMAGE_LIMITS = Object.freeze({
  maxPixels: 64_000_000,
  /** The long edge of the copy that text is recognised in. */
  ocrEdge: 4096,
  /** The long edge of the copy that seats are sent. */
  seatEdge: 1568,
})
