/** Follows the named styles of a document, which build on each other. */

/** A damaged file may have a ring of them. */
const MAX_CHAIN = 20

/** The style and those that it builds on, the nearest first. */
export function styleChain<Style extends { readonly basedOn?: string }>(
  styles: ReadonlyMap<string, Style>,
  id = '',
): readonly Style[] {
  const chain: Style[] = []
  let style = styles.get(id)
  while (style && chain.push(style) < MAX_CHAIN) style = styles.get(style.basedOn ?? '')
  return chain
}
