/**
 * Checks the files beside a saved question: the texts of its materials, its source register and the pages that
 * the register names. Each must lie where it says, not behind a link. Nothing on disk is changed.
 */
import { readFileSync, realpathSync } from 'node:fs'
import { join } from 'node:path'
import { parseUrl } from '../../../../shared/basics/parse-url'
import {
  SOURCE_FETCH_STATUSES,
  SOURCE_ID_PATTERN,
  type SourceRecord,
} from '../../../../shared/question/sources'
import type { QuestionView } from '../../../../shared/question/view'
import { readTextIfExistsSync } from '../../../files/read-text'
import { materialSnapshotPath } from '../../../materials/intake/material-files'
import { REGISTRY_FILE, SOURCES_DIRECTORY, snapshotPathOf } from '../../../web/source-record'
import { textHash } from '../../answer/synthesis/synthesis-hash'
import { refuseRestore } from '../validation/refusal'
import { all, each, given, inside, must, type Rule } from '../validation/rules'
import {
  both,
  fieldsOf,
  integerIn,
  is,
  list,
  matching,
  not,
  nullable,
  oneOf,
  optional,
  shaped,
  type Test,
  text,
  texts,
} from '../validation/values'

const LEDGER_FIELDS = ['status', 'requestUrl', 'snapshotPath', 'snapshotSha256'] as const

/** The records are as the file has them; only `validateLocalSnapshots` vouches for their type. */
export function readRegister(directory: string): readonly SourceRecord[] {
  const content = orRefuse('registry_unreadable', () =>
    readTextIfExistsSync(join(directory, SOURCES_DIRECTORY, REGISTRY_FILE)),
  )
  if (content === null) return []
  const { version, records } = fieldsOf(orRefuse('registry_json', () => JSON.parse(content)))
  return version === 1 && Array.isArray(records)
    ? records
    : refuseRestore('state_unreadable', 'registry_shape')
}

export function validateLocalMaterials(view: QuestionView, directory: string): void {
  const folder = realpathSync(directory)
  for (const { id } of view.snapshot.materials) {
    const content = orNull(() => {
      const path = materialSnapshotPath(folder, id)
      return realpathSync(path) === path ? readFileSync(path, 'utf8') : null
    })
    if (content === null) refuseRestore('materials_missing', 'material_file')
  }
}

/** Gives the ids of the fetched pages whose text is gone. That refuses nothing; a text that was changed does. */
export function validateLocalSnapshots(
  view: QuestionView,
  directory: string,
  records: readonly SourceRecord[],
): string[] {
  validateLocalMaterials(view, directory)
  const folder = realpathSync(directory)
  const register = new Map<unknown, SourceRecord>()
  const missing: string[] = []
  for (const source of records) {
    registerRecord(view, (sourceId) => register.has(sourceId))(source)
    register.set(source.sourceId, source)
    if (source.status !== 'fetched') continue
    fetchedRecord(source)
    if (checkPageText(folder, source) === 'missing') missing.push(source.sourceId)
  }
  each(sourceRow(register))(view.sources)
  return missing
}

/** Those of a question from another device: its register and the pages' texts stay there. */
export function validateCopiedSources(view: QuestionView): void {
  each(inside({ record: registerRecord(view, () => false) }))(view.sources)
}

/** The window and the seats are given it as it is. */
const pageTitle = optional(nullable(text))

const registerRecord = (view: QuestionView, seenBefore: Test): Rule =>
  given(({ sourceId }) =>
    must('source_record_shape', {
      sourceId: both(matching(SOURCE_ID_PATTERN), not(seenBefore)),
      questionId: is(view.questionId),
      registeredAtVersion: integerIn(1, view.snapshot.questionVersion),
      status: oneOf(...SOURCE_FETCH_STATUSES),
      requestUrl: text,
      title: pageTitle,
      aliasUrls: texts,
      support: list,
      snapshotPath: (path) => path === null || path === snapshotPathOf(String(sourceId)),
    }),
  )

const webAddress = must('source_url_parse', (address) => {
  const url = parseUrl(String(address))
  return url !== null && /^https?:$/.test(url.protocol) && url.username === '' && url.password === ''
})

const fetchedRecord = all(
  inside({ requestUrl: webAddress, aliasUrls: each(webAddress) }),
  must('source_snapshot_fields', { snapshotPath: text, snapshotSha256: matching(/^[0-9a-f]{64}$/) }),
)

/** What the question shows of a page is what its register holds. */
const sourceRow = (register: ReadonlyMap<unknown, SourceRecord>): Rule =>
  all(
    must('view_source_row', { record: shaped({ title: pageTitle }) }),
    inside({
      record: must('view_source_ledger_mismatch', (row) => {
        const shown = fieldsOf(row)
        const kept = register.get(shown.sourceId)
        return kept !== undefined && LEDGER_FIELDS.every((field) => kept[field] === shown[field])
      }),
    }),
  )

function checkPageText(folder: string, source: SourceRecord): 'intact' | 'missing' {
  const path = join(folder, snapshotPathOf(source.sourceId))
  const realPath = orNull(() => realpathSync(path))
  if (realPath === null) return 'missing'
  if (realPath !== path) refuseRestore('state_unreadable', 'source_snapshot_path')
  const content = orNull(() => readFileSync(path, 'utf8'))
  if (content === null) return 'missing'
  if (textHash(content) !== source.snapshotSha256) refuseRestore('state_unreadable', 'source_snapshot_hash')
  return 'intact'
}

/** Why a file cannot be had makes no difference to what follows. */
function orNull(read: () => string | null): string | null {
  try {
    return read()
  } catch {
    return null
  }
}

function orRefuse<Value>(check: string, read: () => Value): Value {
  try {
    return read()
  } catch {
    return refuseRestore('state_unreadable', check)
  }
}
