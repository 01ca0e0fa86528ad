/** The composer's own notes, in both languages. */
import { MESSAGE_MAX_CHARS } from '../../../shared/ipc/limits'
import type { Language } from '../../../shared/question/vocabulary'
import { grouped } from '../../texts/labels/figures'

/**
 * `before`, `label` and `after` are pieces of one sentence, with the label as a link in the
 * middle. The spaces where they meet belong to the strings.
 */
type NoteCopy = {
  readonly noKey: {
    readonly before: string
    readonly label: string
    readonly after: (vendors: readonly string[]) => string
  }
  readonly offline: string
  readonly pasteImage: string
  /** The reason inside the sentence of a refused send. */
  readonly tooLong: (chars: number) => string
}

const COPY: Readonly<Record<Language, NoteCopy>> = Object.freeze({
  en: {
    noKey: {
      before: 'Go to ',
      label: 'Settings › API keys',
      // The joining words carry the grammar: X and Y give " and add a Key for X and one for Y", X
      // alone gives " and add a Key for X", and an empty list leaves just " and add a Key".
      after: (vendors) => ` and add a Key${vendors.map((vendor) => ` for ${vendor}`).join(' and one')}`,
    },
    offline: 'You seem to be offline. A question sent now will fail; once the connection is back, use Retry.',
    pasteImage: 'Pasting an image is not supported yet. Use + to choose a file, or drag the file in.',
    tooLong: (chars) =>
      `the text has ${grouped(chars)} characters and at most ${grouped(MESSAGE_MAX_CHARS)} can be sent; shorten it, or attach it as a file.`,
  },
  zh: {
    noKey: {
      before: '去 ',
      label: '设置 › API 密钥',
      // An empty list needs a wording of its own, since 为 must be followed by a name. 各 ("each")
      // is right only from two vendors on: X and Y give " 为 X 和 Y 各填一个 Key", X alone " 为 X 填一个
      // Key".
      after: (vendors) => {
        const each = vendors.length > 1 ? '各' : ''
        return vendors.length === 0 ? ' 填一个 Key' : ` 为 ${vendors.join(' 和 ')} ${each}填一个 Key`
      },
    },
    offline: '现在好像没有网络。这时发送的问题会失败；网络恢复后可点「重试」。',
    pasteImage: '暂不支持直接粘贴图片。请点「+」选择文件，或把文件拖进来。',
    tooLong: (chars) =>
      `文字有 ${grouped(chars)} 字，一次最多发送 ${grouped(MESSAGE_MAX_CHARS)} 字；请缩短后再发送，或者存成文件添加进来。`,
  },
})

export function composerNoteCopy(language: Language): NoteCopy {
  return COPY[language]
}
