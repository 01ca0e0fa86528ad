/**
 * Many Chinese fonts draw a radical and the ideograph of the same shape with one glyph, and a PDF then names
 * the radical. The text looks right, but no search and no quote would match it.
 */

/** These have no compatibility form that `normalize` could give. */
const RADICAL_SUPPLEMENT: Readonly<Record<string, string>> = Object.freeze({
  '\u2ec5': '见',
  '\u2ec6': '角',
  '\u2ec9': '贝',
  '\u2ecb': '车',
  '\u2ed3': '长',
  '\u2ed4': '门',
  '\u2ed9': '韦',
  '\u2eda': '页',
  '\u2edb': '风',
  '\u2edc': '飞',
  '\u2ee2': '马',
  '\u2ee5': '鱼',
  '\u2ee6': '鸟',
  '\u2ee7': '卤',
  '\u2ee8': '麦',
  '\u2ee9': '黄',
  '\u2eea': '黾',
  '\u2eec': '齐',
  '\u2eee': '齿',
  '\u2ef0': '龙',
  '\u2ef3': '龟',
})

export function kangxiToUnified(text: string): string {
  return text
    .replace(/[\u2f00-\u2fdf]/g, (radical) => radical.normalize('NFKC'))
    .replace(/[\u2e80-\u2eff]/g, (radical) => RADICAL_SUPPLEMENT[radical] ?? radical)
}
