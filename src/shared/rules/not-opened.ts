/** The code under which the engine notes on a version that it did not open a page that a seat named. */
export const NOT_OPENED = 'page_not_opened'
