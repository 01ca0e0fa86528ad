/** The keys of the records that wait to be sent: "F/", "C/" or "B/" and an id. */

export const folderKey = (folderId: string) => `F/${folderId}`
export const conversationKey = (questionId: string) => `C/${questionId}`
export const bodyKey = (questionId: string) => `B/${questionId}`

export function parseKey(key: string): { kind: 'folder' | 'conversation' | 'body'; id: string } {
  const kind = key.startsWith('F/') ? 'folder' : key.startsWith('C/') ? 'conversation' : 'body'
  return { kind, id: key.slice(2) }
}

export type QueuedKey = readonly [key: string, version: number]

/** Every mark gives its key a higher version, which tells a push that the record changed while it was sent. */
export class PushQueue {
  readonly #versions = new Map<string, number>()
  #lastVersion = 0

  get size(): number {
    return this.#versions.size
  }

  has(key: string): boolean {
    return this.#versions.has(key)
  }

  keys(): Iterable<string> {
    return this.#versions.keys()
  }

  /** Bodies come first, so that another device finds a question's body when it learns of the question. */
  inOrder(): QueuedKey[] {
    return [...this.#versions].sort(([a], [b]) => (a < b ? -1 : 1))
  }

  mark(key: string): void {
    this.#versions.set(key, ++this.#lastVersion)
  }

  /** Takes the key off the queue, unless it was marked again since that version. */
  settle(key: string, version: number): void {
    if (this.#versions.get(key) === version) this.#versions.delete(key)
  }

  remove(key: string): boolean {
    return this.#versions.delete(key)
  }

  clear(): void {
    this.#versions.clear()
  }
}
