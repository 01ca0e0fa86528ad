/*
 * Checks which sign a place in a symbol font yields, also when the font is unknown.
 */
import { expect, test } from 'vitest'
import { drawnSign } from './symbol-font'

// 0x6d is missing from Wingdings, so DejaVuSans gets Symbol's μ; 0x01 is in neither and stays.
test.each([
  ['\uf0fe', 'ABCDEF+Wingdings-Regular', '☑'],
  ['\uf052', 'Wingdings2', '☑'],
  ['\uf071', 'ABCDEF+SymbolMT', 'θ'],
  ['\uf0a8', 'OpenSymbol', '☐'],
  ['\uf06d', 'DejaVuSans', 'μ'],
  ['\uf001', 'Wingdings-Regular', '\uf001'],
])('the sign %j of the font %s is %s', (place, font, sign) => {
  expect(drawnSign(place, font)).toBe(sign)
})
