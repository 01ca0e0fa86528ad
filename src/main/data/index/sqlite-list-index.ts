/** The list index as one SQLite table: its schema and its queries. */
import type { Database } from 'better-sqlite3'
import type { ChatListIndex } from '../../../core/chat/store/list-index'
import { pageOf } from '../../../core/chat/store/list-items'
import type { QuestionFileStat } from '../../../core/chat/store/question-file'
import type { ChatListCursor, ChatListItem } from '../../../shared/library'

// A fraction in `file_mtime_ms` is kept as it comes; the column's affinity does not make it whole.
const CHAT_INDEX_SQL = `
  CREATE TABLE IF NOT EXISTS chat_question_index (
    question_id TEXT PRIMARY KEY,
    title TEXT NOT NULL,
    tier TEXT NOT NULL,
    web TEXT NOT NULL,
    status TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    version_count INTEGER NOT NULL,
    file_mtime_ms INTEGER NOT NULL,
    file_size INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS chat_question_index_updated
    ON chat_question_index (updated_at DESC, question_id);
  CREATE INDEX IF NOT EXISTS chat_question_index_running
    ON chat_question_index (question_id) WHERE status = 'running';`

// The column is younger than the table: a row that was written before it has no excerpt.
const HAS_EXCERPTS = "SELECT 1 FROM pragma_table_info('chat_question_index') WHERE name = 'excerpt'"
const ADD_EXCERPTS = 'ALTER TABLE chat_question_index ADD COLUMN excerpt TEXT'

const ITEMS = `
  SELECT question_id AS questionId, title, ifnull(excerpt, '') AS excerpt, tier, web, status,
    created_at AS createdAt, updated_at AS updatedAt, version_count AS versionCount
  FROM chat_question_index`
const NEWEST_FIRST = 'ORDER BY updated_at DESC, question_id'
// No file has the time -1, so the sweep reads the file of a row without an excerpt again.
const STAT = 'iif(excerpt IS NULL, -1, file_mtime_ms) AS mtimeMs, file_size AS size'

/** Creates the schema when it is missing. Throws when the table that is there does not fit the queries. */
export function openChatListIndex(db: Database): ChatListIndex {
  db.exec(CHAT_INDEX_SQL)
  if (db.prepare(HAS_EXCERPTS).get() === undefined) db.exec(ADD_EXCERPTS)
  const upsert = db.prepare<ChatListItem & QuestionFileStat>(`
    INSERT OR REPLACE INTO chat_question_index (
      question_id, title, tier, web, status, created_at, updated_at, version_count, file_mtime_ms, file_size, excerpt
    ) VALUES (
      @questionId, @title, @tier, @web, @status, @createdAt, @updatedAt, @versionCount, @mtimeMs, @size, @excerpt
    )`)
  const remove = db.prepare<[string]>('DELETE FROM chat_question_index WHERE question_id = ?')
  const first = db.prepare<[number], ChatListItem>(`${ITEMS} ${NEWEST_FIRST} LIMIT ?`)
  // The first condition is what lets SQLite enter the ordered index at the cursor.
  const after = db.prepare<ChatListCursor & { count: number }, ChatListItem>(`
    ${ITEMS} WHERE updated_at <= @updatedAt AND (updated_at < @updatedAt OR question_id > @id)
    ${NEWEST_FIRST} LIMIT @count`)
  const all = db.prepare<[], ChatListItem>(`${ITEMS} ${NEWEST_FIRST}`)
  // Left to itself, SQLite walks every row in order rather than sort the few that run.
  const running = db.prepare<[], ChatListItem>(
    `${ITEMS} INDEXED BY chat_question_index_running WHERE status = 'running' ${NEWEST_FIRST}`,
  )
  const count = db.prepare<[], number>('SELECT count(*) FROM chat_question_index').pluck()
  const itemOf = db.prepare<[string], ChatListItem>(`${ITEMS} WHERE question_id = ?`)
  const stats = db.prepare<[], QuestionFileStat & { questionId: string }>(
    `SELECT question_id AS questionId, ${STAT} FROM chat_question_index`,
  )
  const statOf = db.prepare<[string], QuestionFileStat>(
    `SELECT ${STAT} FROM chat_question_index WHERE question_id = ?`,
  )

  return {
    complete: false,
    upsert(item, { mtimeMs, size }) {
      upsert.run({ ...item, mtimeMs, size })
    },
    remove(questionId) {
      const { changes } = remove.run(questionId)
      // The log beside the database still has the row, with the question's title.
      if (changes > 0 && !db.inTransaction) db.pragma('wal_checkpoint(TRUNCATE)')
    },
    page: (request) =>
      pageOf(request, (cursor, count) =>
        cursor === undefined ? first.all(count) : after.all({ ...cursor, count }),
      ),
    all: () => all.all(),
    running: () => running.all(),
    count: () => count.get() ?? 0,
    itemOf: (questionId) => itemOf.get(questionId) ?? null,
    stats: () => new Map(stats.all().map(({ questionId, mtimeMs, size }) => [questionId, { mtimeMs, size }])),
    statOf: (questionId) => statOf.get(questionId) ?? null,
    transaction: (body) => db.transaction(body)(),
  }
}
