/** The product's names that only the main process uses. */

/** The `name` of every record in the main log. */
export const LOG_RECORD_NAME = 'kestrane'

/** How this build is given to people. */
export const RELEASE_VARIANT = 'personal'
