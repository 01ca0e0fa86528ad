/** The names that both the main process and the window's side use for the product. */

/** What the user reads in menus, windows and dialogs; also the name of the log folder and of the log files. */
export const PRODUCT_NAME = 'Palimore'

/** Where the maker's web site stands; must be an https address. Web servers are told it with every request. */
export const PALIMORE_SITE = 'https://palimore.example.com'

/** The global object through which the page reaches the main process. */
export const BRIDGE_NAME = 'kestrane'

/** The edition of this build, which is also the title of its page. */
export const EDITION = 'velmar'
