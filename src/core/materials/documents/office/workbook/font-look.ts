/** What the font of a cell, or of some words in it, says beside the text. */
import type { Steps } from '../../../../tasks/steps'
import { find } from '../../../containers/long-text'
import { ANY_PREFIX } from '../../../containers/xml-elements'
import type { Look } from '../../look'
import { QUOTED_FONT, symbolFont } from '../../symbol-font'

/** A search that began at a bare word would go on to the end of the text each time that it stands there. */
const RAISED = new RegExp(`<${ANY_PREFIX}vertAlign\\s[^<>]{0,512}superscript`)
const STRUCK = new RegExp(`<${ANY_PREFIX}strike(?=[\\s/>])(?![^<>]{0,512}"(?:0|false)")`)
const FONT = new RegExp(`<${ANY_PREFIX}(?:name|rFont)\\s[^<>]{0,512}val="([^"]{1,64})"`)

/** `properties`: of the font. Undefined when it changes nothing. */
export function* fontLook(properties: string): Steps<Look | undefined> {
  const font = yield* find(properties, FONT)
  const look = {
    raised: (yield* find(properties, RAISED)) !== undefined,
    struck: (yield* find(properties, STRUCK)) !== undefined,
    font: symbolFont(font && FONT.exec(font.text)?.[1]),
  }
  return look.raised || look.struck || look.font ? look : undefined
}

/** Whether some words in a text may have such a look. */
export const ANY_LOOK = new RegExp(`${RAISED.source}|${STRUCK.source}|${QUOTED_FONT}`)
