/** How much of a deep reply's free-form parts is kept. */
export const DEPTH_LIMITS = Object.freeze({
  /** UTF-16 units of the analysis of a deep or single first answer. */
  analysisMaxChars: 20_000,
  missedAnglesMax: 3,
  mergeableMax: 6,
  /** Code points of a quick group's title. */
  groupTitleMaxChars: 40,
  topThreeMax: 3,
})
