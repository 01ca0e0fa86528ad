/** The words of the save panel and of the warning boxes. Each is in the language of the moment it is read. */
import { inDeviceWords } from '../../shared/basics/device-words'
import { type DataCopyKey, dataCopy } from '../../shared/data-copy'
import type { Language } from '../../shared/question/vocabulary'

/**
 * Both types are derived from the factories, so a getter added there appears here without a second
 * declaration.
 */
export type ClearLabels = ReturnType<typeof createClearLabels>
export type ExportLabels = ReturnType<typeof createExportLabels>

/**
 * Each getter calls language() when it is read. Destructuring or spreading the result would read
 * the getters once and fix the words in that moment's language.
 */
export function createClearLabels(language: () => Language) {
  const text = (key: DataCopyKey) => inDeviceWords(dataCopy(key, language()), process.platform === 'darwin')
  return {
    get cancel() {
      return text('clear.cancel')
    },
    get continue() {
      return text('clear.continue')
    },
    get confirmClear() {
      return text('clear.confirmClear')
    },
    get deleteKeys() {
      return text('clear.deleteKeys')
    },
    get configRejected() {
      return text('clear.configRejected')
    },
    // Message and detail are made together as a plain object, so a caller that holds on to it
    // keeps the old language; read the getter again for each box.
    get step1() {
      return { message: text('clear.step1.message'), detail: text('clear.step1.detail') }
    },
    get step2() {
      return { message: text('clear.step2.message'), detail: text('clear.step2.detail') }
    },
    get exportFailed() {
      return {
        message: text('clear.exportFailed.message'),
        detail: text('clear.exportFailed.detail'),
        clearAnyway: text('clear.exportFailed.clearAnyway'),
      }
    },
  }
}

/**
 * These texts come straight from dataCopy, without the inDeviceWords step that the clear labels go
 * through.
 */
export function createExportLabels(language: () => Language) {
  return {
    get fileNamePrefix() {
      return dataCopy('export.fileNamePrefix', language())
    },
    get title() {
      return dataCopy('export.title', language())
    },
    get message() {
      return dataCopy('export.message', language())
    },
  }
}
