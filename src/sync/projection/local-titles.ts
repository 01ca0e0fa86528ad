/** A view that comes back from the cloud gets the real titles of the materials that this computer knows. */
import { isRecord } from '../../shared/basics/is-record'
import { PLACEHOLDER_SHAPE, retitled, titledMaterials } from './placeholders'

/** Changes neither view. Names that were replaced inside other texts stay replaced. */
export function keepLocalMaterialTitles<View>(incoming: View, local: unknown): View {
  const titles = new Map<unknown, string>()
  for (const { id, title } of titledMaterials(local)) {
    if (typeof id === 'string' && !titles.has(id) && !PLACEHOLDER_SHAPE.test(title)) titles.set(id, title)
  }
  if (!isRecord(incoming) || titles.size === 0) return incoming
  return retitled(incoming, ({ id, title }) =>
    PLACEHOLDER_SHAPE.test(title) ? (titles.get(id) ?? title) : title,
  )
}
