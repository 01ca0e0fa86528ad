/** The parts that a part of an Office package refers to, such as the sheets and strings of a workbook. */
import { posix } from 'node:path'
import type { Steps } from '../../../tasks/steps'
import { parseUntil } from '../../containers/parse-until'
import { ElementScan } from '../../containers/xml-elements'
import type { ZipArchive } from '../../containers/zip'
import { checkedPartText } from './office-container'
import { partPath } from './part-path'

/** `kind`: the last word of the relationship's type, which has two spellings in front of it. */
type Relationship = { readonly id: string; readonly kind: string; readonly part: string }

export class RelatedParts {
  constructor(
    private readonly folder: string,
    private readonly relationships: ReadonlyMap<string, Relationship>,
  ) {}

  byId(id: string): string | undefined {
    return this.relationships.get(id)?.part
  }

  /** The first of a kind, or else the place where such a part usually lies. */
  ofKind(kind: string, usualName: string): string {
    return this.allOfKind(kind)[0]?.part ?? this.usual(usualName)
  }

  allOfKind(kind: string): readonly Relationship[] {
    return [...this.relationships.values()].filter((each) => each.kind === kind)
  }

  usual(name: string): string {
    return partPath(this.folder, name)
  }
}

export async function relatedParts(
  archive: ZipArchive,
  part: string,
  deadline: number,
): Promise<RelatedParts> {
  const folder = posix.dirname(part)
  const name = partPath(folder, `_rels/${posix.basename(part)}.rels`)
  const xml = archive.has(name) ? await checkedPartText(archive, name, deadline) : ''
  return new RelatedParts(folder, await parseUntil(deadline, relationshipsIn(xml, folder)))
}

function* relationshipsIn(xml: string, folder: string): Steps<Map<string, Relationship>> {
  const found = new Map<string, Relationship>()
  const scan = new ElementScan(xml, 'Relationship')
  for (let tag = yield* scan.next(); tag; tag = yield* scan.next()) {
    const id = tag.attributes.get('Id')
    const kind = posix.basename(tag.attributes.get('Type') ?? '')
    if (id === undefined || found.has(id)) continue
    found.set(id, { id, kind, part: partPath(folder, tag.attributes.get('Target') ?? '') })
  }
  return found
}
