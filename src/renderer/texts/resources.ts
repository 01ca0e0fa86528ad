/** Every fixed text of the window, put together from the subjects into the five namespaces. */
import { ANSWER_TEXTS, TEMPLATE_TEXTS } from './bundles/answer'
import { BASIS_TEXTS } from './bundles/basis'
import { DETAIL_TEXTS } from './bundles/detail'
import { ERROR_SCREEN_TEXTS, FAILURE_TEXTS } from './bundles/failures'
import { FOLLOW_UP_TEXTS } from './bundles/follow-ups'
import { MATERIAL_TEXTS } from './bundles/materials'
import { PROGRESS_TEXTS } from './bundles/progress'
import { ROOM_TEXTS } from './bundles/room'
import { SETTINGS_TEXTS } from './bundles/settings'
import { SIDEBAR_TEXTS } from './bundles/sidebar'
import { CITATION_TEXTS, SOURCE_STATE_TEXTS } from './bundles/sources'
import { type TextTypes, textsIn } from './text-tree'

/**
 * Within `chat` the subjects share one level: where two of them use the same key, the later spread
 * wins silently, so their keys must differ.
 */
const NAMESPACES = {
  translation: {
    rendererError: ERROR_SCREEN_TEXTS,
    sources: SOURCE_STATE_TEXTS,
    chat: {
      ...ROOM_TEXTS,
      ...MATERIAL_TEXTS,
      ...PROGRESS_TEXTS,
      ...FAILURE_TEXTS,
      ...ANSWER_TEXTS,
      ...DETAIL_TEXTS,
      ...BASIS_TEXTS,
      ...CITATION_TEXTS,
      ...FOLLOW_UP_TEXTS,
    },
    ...TEMPLATE_TEXTS,
  },
  cards: {},
  sidebar: SIDEBAR_TEXTS,
  settings: SETTINGS_TEXTS,
  minimax: {},
} as const

/**
 * Read from the English half of each pair, with `{{product}}` taken out. A placeholder that stands
 * only in the Chinese half does not show up here.
 */
export type Resources = TextTypes<typeof NAMESPACES>

/**
 * Both trees are built once, as the module loads, so the wording for the device is settled then
 * too.
 */
export const english = textsIn('en', NAMESPACES)
export const chinese = textsIn('zh', NAMESPACES)
