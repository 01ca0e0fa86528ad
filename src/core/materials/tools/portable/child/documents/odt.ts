/** The text of an OpenDocument text file: a line for each paragraph, and for each row of a table. */
import { wholePageText } from '../../../../../html/whole-page-text'
import { partText } from '../../../../containers/xml-text'
import { type XmlToken, xmlTokens } from '../../../../containers/xml-tokens'
import type { ZipArchive } from '../../../../containers/zip'
import { ListNumbers } from '../../../../documents/open-document/list-numbers'
import { odfArchive } from '../../../../documents/open-document/odf-archive'
import { countIn } from '../../../../documents/open-document/text-collector'
import { TextLooks } from '../../../../documents/open-document/text-looks'
import { type PageFrame, withinFrame } from '../../../../documents/page-frame'
import { TextFlow } from '../../../../documents/text-flow'

/** Comments, deleted text, and what describes or is a picture. */
const LEFT_OUT = new Set([
  'office:annotation',
  'text:tracked-changes',
  'office:binary-data',
  'svg:title',
  'svg:desc',
])
const STYLES = 'styles.xml'
const OBJECT = /^(.+)\/content\.xml$/
/** A larger object is a table or a drawing. */
const MAX_FORMULA_BYTES = 100_000
const HEADER_OR_FOOTER = /^style:(header|footer)(?:-left|-first)?$/
const MAX_BLANKS = 100
/** The most columns that one element may stand for. */
const MAX_COLUMNS = 1_000

/** Their texts by the folder of the object. */
type Formulas = ReadonlyMap<string, string>

export async function odtText(bytes: Buffer): Promise<string> {
  const { archive, content } = await odfArchive(bytes, 'odt')
  const styles = archive.has(STYLES) ? await partText(archive, STYLES) : ''
  const numbers = new ListNumbers()
  const looks = new TextLooks()
  const frame = pageFrame(styles, numbers, looks)
  return withinFrame(textOf(xmlTokens(content), numbers, looks, await formulasIn(archive)), frame)
}

/** Each formula is a document of its own, in MathML. */
async function formulasIn(archive: ZipArchive): Promise<Formulas> {
  const formulas = new Map<string, string>()
  for (const { name, size } of archive.entries) {
    const [, folder] = OBJECT.exec(name) ?? []
    if (!folder || size > MAX_FORMULA_BYTES) continue
    const xml = (await partText(archive, name)).replace(/<(\/?)math:/g, '<$1')
    if (/<math[\s>]/.test(xml)) formulas.set(folder, wholePageText(xml))
  }
  return formulas
}

function textOf(
  tokens: Iterable<XmlToken>,
  numbers: ListNumbers,
  looks: TextLooks,
  formulas: Formulas = new Map(),
): string {
  const notes = new OpenNotes()
  const body = new TextFlow()
  /** What is written to: the body, or a note in it. */
  let flow = body
  let leftOut = 0
  for (const token of tokens) {
    if (LEFT_OUT.has(token.name)) leftOut += token.self ? 0 : token.close ? -1 : 1
    if (leftOut > 0) continue
    looks.meet(token)
    numbers.meet(token)
    flow = notes.meet(token, flow)
    if (!token.close) open(token, flow, looks, numbers, formulas)
    if (token.close || token.self) close(token.name, flow)
  }
  return [...body.end()].join('\n')
}

/** Headers and footers stand behind the styles, of which `numbers` and `looks` are told. */
function pageFrame(styles: string, numbers: ListNumbers, looks: TextLooks): PageFrame {
  const frame = { header: new Set<string>(), footer: new Set<string>() }
  let tokens: XmlToken[] | null = null
  for (const token of xmlTokens(styles)) {
    const [, kind] = HEADER_OR_FOOTER.exec(token.name) ?? []
    if (kind && !token.close && !token.self) tokens = token.attrs.get('style:display') === 'false' ? null : []
    else if (kind && tokens) {
      frame[kind === 'header' ? 'header' : 'footer'].add(textOf(tokens, new ListNumbers(), looks).trim())
      tokens = null
    } else if (tokens) tokens.push(token)
    else {
      numbers.meet(token)
      looks.meet(token)
    }
  }
  return frame
}

/** A note stands in the middle of the sentence that refers to it. There it gets a sign, and its text follows the paragraph. */
class OpenNotes {
  private readonly open: { readonly around: TextFlow; readonly sign: TextFlow; readonly text: TextFlow }[] =
    []

  /** Gives the text that is to be written from here on. */
  meet({ name, close, self }: XmlToken, flow: TextFlow): TextFlow {
    const note = this.open.at(-1)
    if (self) return flow
    if (name === 'text:note' && !close) {
      const opened = { around: flow, sign: new TextFlow(), text: new TextFlow() }
      opened.sign.openParagraph()
      this.open.push(opened)
      return opened.text
    }
    if (!note) return flow
    if (name === 'text:note-citation') return close ? note.text : note.sign
    if (name !== 'text:note') return flow
    this.open.pop()
    const citation = [...note.sign.end()].join('')
    // It is hidden with the words that refer to it.
    if (!citation) return note.around
    const sign = `[^${citation}]`
    const text = [...note.text.end()].join(' ')
    note.around.write(sign)
    if (text) note.around.addAfter(`${sign}: ${text}`)
    return note.around
  }
}

function open(
  token: XmlToken,
  flow: TextFlow,
  looks: TextLooks,
  numbers: ListNumbers,
  formulas: Formulas,
): void {
  switch (token.name) {
    case 'text:p':
    case 'text:h':
      flow.openParagraph()
      writeNumber(numbers.next(token), flow, looks)
      break
    case 'table:table-row':
      flow.openRow()
      break
    case 'table:table-cell':
    // The rest of a merged cell, which keeps its columns.
    case 'table:covered-table-cell':
      flow.openCell()
      flow.spanColumns(countIn(token, 'table:number-columns-repeated', MAX_COLUMNS))
      break
    case 'draw:object':
      flow.write(looks.shown(formulas.get(token.attrs.get('xlink:href')?.replace('./', '') ?? '') ?? ''))
      break
    default:
      flow.write(looks.shown(inlineText(token)))
  }
}

function writeNumber(number: string, flow: TextFlow, looks: TextLooks): void {
  if (number) flow.write(looks.shown(`${number} `))
}

function close(name: string, flow: TextFlow): void {
  if (name === 'text:p' || name === 'text:h') flow.closeParagraph()
  else if (name === 'table:table-row') flow.closeRow()
  else if (name === 'table:table-cell' || name === 'table:covered-table-cell') flow.closeCell()
}

function inlineText(token: XmlToken): string {
  if (token.name === 'text:tab') return '\t'
  if (token.name === 'text:line-break') return '\n'
  if (token.name === 'text:s') return ' '.repeat(countIn(token, 'text:c', MAX_BLANKS))
  return token.text.replace(/[ \t\r\n]+/g, ' ')
}
