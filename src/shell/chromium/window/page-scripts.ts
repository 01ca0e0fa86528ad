/** The scripts that run in the browser, put together from the functions in `page/`. */
import { WINDOW_ICON } from '../browser/window-icon'
import { installBridge } from '../page/bridge'
import { installFacade } from '../page/facade'
import { openLine } from '../page/line'
import { createMenuView } from '../page/menu'
import { createMessageBoxes } from '../page/message-box'
import { startOverlay } from '../page/overlay'
import { OVERLAY_STYLE } from '../page/overlay-style'
import { overlayTexts } from '../page/overlay-texts'
import { createPathPanels } from '../page/path-panel'
import { callText } from '../page/script'
import { createSurface } from '../page/surface'
import { guardWindow } from '../page/window-guard'

const HAND_OVER = 'shell-hand-over'

/** For the page's own world; it must be the first script there. */
export const facadeScript = (): string => callText(installFacade, HAND_OVER)

/** For the bridge's world: the application's bridge script, with the global that it finds. */
export const bridgeScript = (script: string): string =>
  // Frames inside the page get no bridge.
  `if (window === window.top) {\n${callText(installBridge, openLine, HAND_OVER)}${script}\n}`

export const overlayScript = (title: string): string =>
  callText(
    startOverlay,
    openLine,
    createSurface,
    OVERLAY_STYLE,
    WINDOW_ICON,
    title,
    overlayTexts,
    createMessageBoxes,
    createPathPanels,
    createMenuView,
    guardWindow,
  )
