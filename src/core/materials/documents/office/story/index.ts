/** The running text of a Word document or a slide: a line for each paragraph, and for each row of a table. */
import { Formula } from '../../../../html/formula'
import type { Steps } from '../../../../tasks/steps'
import { BoundedLines } from '../../../containers/bounded-lines'
import { decodeXml } from '../../../containers/xml-text'
import { inLook } from '../../look'
import { QUOTED_FONT, symbolSign, typedSigns } from '../../symbol-font'
import { TextFlow } from '../../text-flow'
import { answerBullet } from './bullets'
import { FORM_TAGS, FormChoice } from './form-choice'
import type { NoteKind, Notes } from './notes'
import type { Numbering } from './numbering'
import { levelNumber } from './read-numbering'
import { LOOK_TAGS, type RunLook, readLook } from './run-look'
import type { ParagraphNumber, Styles } from './styles'
import { attributeOf, type Tag, TagScan, tagPattern } from './tag-scan'

/** What is not part of the text as it is shown: what it once was, its former place or look, and how a word is spoken. */
const LEFT_OUT = ['del', 'moveFrom', 'rt', 'pPrChange', 'rPrChange']
/** Those that make a difference on the line. */
const FORMULA_PARTS = new Set([
  ...['oMath', 'f', 'num', 'den', 'rad', 'deg', 'd', 'e', 'sup', 'sub', 'lim', 'nary', 'acc', 'bar'],
  ...['m', 'mr', 'eqArr', 'func', 'fName'],
])
const FORMULA_SIGNS = ['begChr', 'endChr', 'sepChr', 'chr'] as const
/** Nearly every run names a font, and only those of symbols matter. */
const OF_SYMBOLS = `(?=[^<>]{0,300}${QUOTED_FONT})`
const TAGS = tagPattern([
  ...['p', 'r', 't', 'tr', 'tc', 'gridSpan', 'gridBefore'],
  ...['rPr', `rFonts${OF_SYMBOLS}`, `latin${OF_SYMBOLS}`, 'rStyle', ...LOOK_TAGS],
  ...FORMULA_PARTS,
  ...FORMULA_SIGNS,
  ...['pPr', 'pStyle', 'numId', 'ilvl', 'footnoteReference', 'endnoteReference'],
  ...['tab', 'ptab', 'br', 'cr', 'noBreakHyphen', 'sym', 'Choice', 'Fallback'],
  ...['framePr', 'altChunk', `buFont${OF_SYMBOLS}`, 'buChar'],
  ...FORM_TAGS,
  ...LEFT_OUT,
])
/** A place in a font of symbols, such as "ü" for a tick. */
const LONE_SIGN = /^ *[\xa1-\xff\uf020-\uf0ff] *$/
/** The most columns that Word allows. */
const MAX_COLUMNS = 63

/** What a Word document counts and keeps apart from its text. A slide has none of it but the last. */
export type StoryParts = {
  readonly styles?: Styles
  readonly numbering?: Numbering
  readonly notes?: Notes
  /** Whole documents that stand somewhere in the text, by their id. */
  readonly inserted?: ReadonlyMap<string, string>
  /** "+" is a bullet of the slide. */
  readonly hasPlusBullet?: boolean
}

/** What a run says of its own look. */
type Run = RunLook & {
  style?: string | undefined
  font?: string | undefined
  /** On a slide a font for single signs only. The letters beside them keep their own. */
  signs?: string | undefined
}

export function* storyLines(xml: string, parts: StoryParts = {}): Steps<string> {
  const walk = new StoryWalk(parts)
  const tags = new TagScan(xml, TAGS)
  for (let tag = yield* tags.next(); tag; tag = yield* tags.next()) {
    if (tag.local === 't' && tag.step === 1) {
      const end = xml.indexOf('<', tag.end)
      walk.text(yield* decodeXml(xml.slice(tag.end, end < 0 ? undefined : end)))
    } else walk.meet(tag)
  }
  const lines = new BoundedLines()
  for (const line of walk.end()) {
    lines.add(line)
    yield
  }
  return lines.text()
}

class StoryWalk {
  private readonly flow = new TextFlow()
  private paragraph: ParagraphNumber = {}
  private inParagraphProperties = false
  /** The paragraph is the large first letter of the next one. */
  private isDropCap = false
  /** The paragraph was deleted or is hidden, up to its very end. It has a number only if some of its text is shown. */
  private isGone = false
  /** On a slide it waits for the first word, since an empty paragraph shows none. */
  private bullet = ''
  private readonly form = new FormChoice()
  private leftOut = 0
  private run: Run = {}
  /** The paragraphs and runs in whose text boxes these stand, the outermost first. */
  private readonly around: { readonly paragraph: ParagraphNumber; readonly run: Run }[] = []
  private readonly formula = new Formula()
  private written = 0
  /** For each open "Choice", how much had been written when it began. */
  private readonly choices: number[] = []
  /** A "Choice" gave text, so the "Fallback" after it would give it again: "50" must not read "5050". */
  private chosen = false

  constructor(private readonly parts: StoryParts) {}

  text(text: string): void {
    const shown = LONE_SIGN.test(text) ? typedSigns(text, this.run.signs) : text
    if (this.leftOut === 0) this.write(shown, { areLetters: true })
  }

  meet(tag: Tag): void {
    const { local, step } = tag
    if (this.inParagraphProperties && (local === 'del' || local === 'moveFrom')) this.isGone = true
    else if (this.passesOver(local)) {
      this.leftOut = Math.max(0, this.leftOut + step)
      if (this.leftOut === 0) this.chosen = false
      // In a formula it may also stand inside a run, in front of the text that was deleted.
      if (local === 'del') this.run.vanish = true
    } else if (this.leftOut > 0) return
    else if (FORMULA_PARTS.has(local)) this.meetFormula(tag)
    else {
      if (FORM_TAGS.some((each) => each === local)) this.write(this.form.meet(tag))
      if (step >= 0) this.open(tag)
      if (step <= 0) this.close(local)
    }
  }

  end(): Iterable<string> {
    return this.flow.end()
  }

  private passesOver(local: string): boolean {
    return LEFT_OUT.includes(local) || (local === 'Fallback' && (this.chosen || this.leftOut > 0))
  }

  private open(tag: Tag): void {
    switch (tag.local) {
      case 'p':
        this.flow.openParagraph()
        this.around.push({ paragraph: this.paragraph, run: this.run })
        this.paragraph = {}
        this.run = {}
        this.isDropCap = false
        this.isGone = false
        this.bullet = ''
        break
      case 'framePr':
        this.isDropCap = /^(?:drop|margin)$/.test(attributeOf(tag, 'dropCap') ?? '')
        break
      case 'tr':
        this.flow.openRow()
        break
      case 'tc':
        this.flow.openCell()
        break
      case 'pPr':
        this.inParagraphProperties = true
        break
      case 'pStyle':
        this.paragraph.style = attributeOf(tag, 'val')
        break
      case 'numId':
        this.paragraph.list = attributeOf(tag, 'val')
        break
      case 'ilvl':
        this.paragraph.level = levelNumber(attributeOf(tag, 'val'))
        break
      case 'footnoteReference':
        this.refer('footnote', tag)
        break
      case 'endnoteReference':
        this.refer('endnote', tag)
        break
      case 'altChunk':
        this.insert(this.parts.inserted?.get(attributeOf(tag, 'id') ?? ''))
        break
      case 'r':
        this.run = {}
        break
      case 'rPr':
        // On a slide they are attributes, and there are no styles.
        if (tag.attributes.size === 0) break
        this.run.raised = Number.parseInt(attributeOf(tag, 'baseline') ?? '', 10) > 0
        this.run.strike = /^(?:sng|dbl)Strike$/.test(attributeOf(tag, 'strike') ?? '')
        break
      case 'rStyle':
        this.run.style = attributeOf(tag, 'val')
        break
      case 'rFonts':
        this.run.font = attributeOf(tag, 'ascii')
        break
      case 'latin':
      case 'buFont':
        this.run.font = attributeOf(tag, 'typeface')
        break
      case 'sym':
        this.run.signs = attributeOf(tag, 'typeface')
        this.write(characterOf(tag))
        break
      case 'buChar':
        this.bullet = answerBullet(attributeOf(tag, 'char') ?? '', this.run.font, this.parts.hasPlusBullet)
        break
      case 'begChr':
      case 'endChr':
      case 'sepChr':
      case 'chr':
        this.formula.setSign(tag.local, attributeOf(tag, 'val') ?? '')
        break
      case 'gridSpan':
        this.flow.spanColumns(columnsIn(tag))
        break
      case 'gridBefore':
        this.flow.skipColumns(columnsIn(tag))
        break
      case 'Choice':
        this.choices.push(this.written)
        break
      default:
        readLook(this.run, tag)
        this.write(characterOf(tag))
    }
  }

  /** What the run leaves out comes from its style, and then from that of its paragraph. */
  private shownLook() {
    const { styles } = this.parts
    const look = { ...styles?.lookOf(this.paragraph.style), ...styles?.lookOf(this.run.style), ...this.run }
    const { raised = false, strike, dstrike, vanish: hidden = false, font } = look
    return { raised, struck: strike === true || dstrike === true, hidden, font }
  }

  /** Signs that are no letters of the run are only struck with it. */
  private write(text: string, { areLetters = false } = {}): void {
    if (text === '') return
    const { hidden, ...look } = this.shownLook()
    if (hidden) return
    if (this.isGone) {
      this.isGone = false
      this.writeNumber()
    }
    if (this.bullet) this.flow.write(`${this.bullet} `)
    this.bullet = ''
    this.written += text.length
    this.flow.write(this.formula.write(inLook(text, areLetters ? look : { struck: look.struck })))
  }

  private meetFormula({ local, step }: Tag): void {
    if (step >= 0) this.formula.open(local)
    if (step <= 0) this.flow.write(this.formula.close(local))
  }

  private writeNumber(): void {
    const number = this.parts.numbering?.next(this.paragraph)
    if (number) this.write(`${number} `)
  }

  private refer(kind: NoteKind, tag: Tag): void {
    const marked = /^(?:1|true|on)$/.test(attributeOf(tag, 'customMarkFollows') ?? '')
    const note = this.parts.notes?.next(kind, attributeOf(tag, 'id') ?? '', marked)
    if (!note || this.shownLook().hidden) return
    this.write(note.sign)
    if (note.line) this.flow.addAfter(note.line)
  }

  private insert(text: string | undefined): void {
    if (text) this.flow.addAfter(text)
  }

  private close(local: string): void {
    switch (local) {
      case 'p': {
        this.flow.write(this.formula.end())
        this.flow.closeParagraph({ goesOn: this.isDropCap })
        const around = this.around.pop()
        this.paragraph = around?.paragraph ?? {}
        this.run = around?.run ?? {}
        break
      }
      case 'pPr':
        this.inParagraphProperties = false
        this.isGone ||= this.shownLook().hidden
        this.run = {}
        if (!this.isGone) this.writeNumber()
        break
      case 'tr':
        this.flow.closeRow()
        break
      case 'tc':
        this.flow.closeCell()
        break
      case 'Choice':
        this.chosen = this.written > (this.choices.pop() ?? this.written)
        break
    }
  }
}

function columnsIn(tag: Tag): number {
  return Math.min(Math.max(Math.trunc(Number(attributeOf(tag, 'val'))) || 1, 1), MAX_COLUMNS)
}

/** Some characters are elements beside the runs. Without them "10", a tab and "250" would read "10250". */
function characterOf(tag: Tag): string {
  switch (tag.local) {
    case 'tab':
      // With attributes it is a tab stop of the paragraph's layout.
      return tag.attributes.size === 0 ? '\t' : ''
    case 'ptab':
      return '\t'
    case 'br':
    case 'cr':
      return ' '
    case 'noBreakHyphen':
      return '\u2011'
    case 'sym': {
      // On a slide this element names a font, and stands for no sign.
      const place = attributeOf(tag, 'char')
      return place === undefined ? '' : symbolSign(attributeOf(tag, 'font'), place)
    }
    default:
      return ''
  }
}
