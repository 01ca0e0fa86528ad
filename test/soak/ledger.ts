/** What the application has promised its user. An entry is made when a request has resolved, and never before. */

export type PromisedQuestion = {
  readonly text: string
  readonly messages: string[]
  /** How many files were taken, with the question and its messages. */
  files: number
}

export class Ledger {
  readonly questions = new Map<string, PromisedQuestion>()
  /** Deleted or cleared: these must not come back. */
  readonly gone = new Set<string>()
  /** Folder id to name. */
  readonly folders = new Map<string, string>()
  /** Question id to folder id. */
  readonly filings = new Map<string, string>()
  /** The last button of a clear was pressed, and nobody knows yet whether the press arrived. */
  clearConfirmed = false
  #texts = 0

  /** No two are the same, so a seat call tells which question it is for. */
  newText(words: string): string {
    this.#texts += 1
    return `${words} (No. ${this.#texts})`
  }

  noteCleared(): void {
    for (const questionId of this.questions.keys()) this.gone.add(questionId)
    for (const promises of [this.questions, this.folders, this.filings]) promises.clear()
  }
}
