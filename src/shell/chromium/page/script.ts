/**
 * Makes script text for the browser out of functions of this folder. The browser gets each function's own text
 * and nothing around it: it may use its arguments, its own body and the browser's globals, and it may import
 * types only. For the same reason the build must not add helpers of its own to functions, as the option to keep
 * their names does.
 */
type Part = ((...args: never[]) => unknown) | string

export function callText<Parts extends readonly Part[]>(
  run: (...parts: Parts) => unknown,
  ...parts: Parts
): string {
  const written = parts.map((part) => (typeof part === 'function' ? `(${part})` : JSON.stringify(part)))
  return `(() => { 'use strict'; (${run})(${written.join(', ')}) })();\n`
}
