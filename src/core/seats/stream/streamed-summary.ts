/**
 * Reads the summary out of a seat's reply while the reply is still being written. Each character is looked at
 * once, however small the pieces are in which it comes.
 */
import { isRecord } from '../../../shared/basics/is-record'
import { parseJson } from '../../../shared/basics/parse-json'
import type { Summary } from '../../../shared/question/answer/first-answer'
import { carriedOn } from '../../../shared/rules/summaries'
import { OpenString } from './open-string'

/**
 * How far a summary is followed. Every change hands out the whole summary, so that following a runaway reply
 * would take longer and longer; the finished reply is read in full all the same.
 */
const FOLLOWED = Object.freeze({ points: 100, draftLength: 50_000 })

/** Where in the reply a container stands, as far as the summary is concerned. */
type Place = 'root' | 'answer' | 'summary' | 'points' | 'point' | 'other'

type Container = {
  readonly kind: 'object' | 'list'
  readonly place: Place
  /** The key whose value is being read; null in a list, and in an object that awaits its next key. */
  key: string | null
}

/** What a string will be once it has closed; null where it does not concern the summary. */
type StringRole = 'key' | 'lead' | 'heading' | 'text' | 'analysis' | null

type OpenPoint = {
  /** The object's text from earlier pieces; the current piece's part begins at `from`. */
  source: string
  from: number
  /** The strings that have closed in it so far. */
  heading: string
  text: string
}

type SummaryListener = (summary: Summary) => void

type Listeners = {
  /** Hears of the lead once it is complete, and from then on of every point that completes. */
  readonly landed: SummaryListener
  /** Hears, after every piece that changed it, of the summary with what is still being written. */
  readonly draft?: SummaryListener | undefined
  /** Hears once, after the last draft, of all that is read. The rest of the reply is still to come. */
  readonly whole?: SummaryListener | undefined
  /** The draft goes on with the analysis, since both are read as one text. */
  readonly withAnalysis?: boolean | undefined
}

/** Reads one reply. A summary that was handed out never changes afterwards. */
export class SummaryStream {
  private landed: Summary = { lead: '', points: [] }
  private leadLanded = false
  private analysis = ''
  private landedLength = 0
  private draftLength = 0
  private readonly closed = { reply: false, summary: false, analysis: false }
  private completed = false

  private readonly containers: Container[] = []
  private string: { readonly content: OpenString; readonly role: StringRole } | null = null
  private point: OpenPoint | null = null

  constructor(private readonly listeners: Listeners) {}

  /** Takes the next piece of the reply. Pieces that come after all that is followed has closed are ignored. */
  push(piece: string): void {
    if (this.completed) return
    for (let index = 0; index < piece.length; index += 1) {
      if (this.string === null) {
        this.readMark(piece, index)
      } else {
        index = this.string.content.read(piece, index)
        if (index < piece.length) this.closeString()
      }
    }
    if (this.point !== null) {
      this.point.source += piece.slice(this.point.from)
      this.point.from = 0
    }
    this.reportDraft()
    const { reply, summary, analysis } = this.closed
    const { whole, withAnalysis } = this.listeners
    this.completed = reply || (summary && (analysis || !withAnalysis))
    if (this.completed && this.landed.lead !== '') {
      whole?.(carriedOn(this.landed, withAnalysis ? this.analysis : ''))
    }
  }

  /** Reads a character outside of strings; only those that give the text its structure matter. */
  private readMark(piece: string, index: number): void {
    switch (piece[index]) {
      case '"':
        this.string = { content: new OpenString(), role: this.roleOfString() }
        break
      case '{':
        this.open('object', index)
        break
      case '[':
        this.open('list', index)
        break
      case '}':
      case ']':
        this.close(piece, index)
        break
      case ',': {
        const container = this.containers.at(-1)
        if (container !== undefined) container.key = null
        break
      }
    }
  }

  private roleOfString(): StringRole {
    const container = this.containers.at(-1)
    if (container === undefined || container.kind === 'list') return null
    const { place, key } = container
    if (key === null) return 'key'
    if (key === 'analysis' && (place === 'root' || place === 'answer')) return key
    if (place === 'summary' && key === 'lead' && !this.leadLanded) return 'lead'
    return place === 'point' && (key === 'heading' || key === 'text') ? key : null
  }

  private closeString(): void {
    const value = this.string?.content.closed() ?? null
    const role = this.string?.role ?? null
    this.string = null
    if (value === null) return
    switch (role) {
      case 'key': {
        const container = this.containers.at(-1)
        if (container !== undefined) container.key = value
        break
      }
      case 'lead':
        this.leadLanded = true
        this.land({ ...this.landed, lead: value }, value.length)
        break
      case 'analysis':
        this.analysis = value
        this.closed.analysis = true
        break
      case 'heading':
      case 'text':
        if (this.point !== null) this.point[role] = value
        break
    }
  }

  private open(kind: Container['kind'], index: number): void {
    const place = placeWithin(this.containers.at(-1))
    this.containers.push({ kind, place, key: null })
    if (kind === 'object' && place === 'point' && this.landed.points.length < FOLLOWED.points) {
      this.point = { source: '', from: index, heading: '', text: '' }
    }
  }

  private close(piece: string, index: number): void {
    const container = this.containers.pop()
    if (container === undefined) return
    if (container.place === 'summary') this.closed.summary = true
    if (this.containers.length === 0) this.closed.reply = true
    if (this.point === null || container.kind === 'list' || container.place !== 'point') return

    const point = parseJson(this.point.source + piece.slice(this.point.from, index + 1))
    this.point = null
    if (!isRecord(point)) return
    const { heading, text } = point
    if (typeof heading !== 'string' || typeof text !== 'string') return
    const points = [...this.landed.points, { heading, text }]
    this.land({ ...this.landed, points }, heading.length + text.length)
  }

  private land(summary: Summary, added: number): void {
    this.landed = summary
    this.landedLength += added
    if (this.leadLanded) this.listeners.landed(summary)
  }

  private reportDraft(): void {
    const { draft, withAnalysis } = this.listeners
    if (draft === undefined) return
    const open = (role: StringRole) => (this.string?.role === role ? this.string.content.soFar() : null)
    const openLead = open('lead') ?? ''
    const lead = this.landed.lead || openLead
    if (lead === '') return

    const heading = open('heading') ?? this.point?.heading ?? ''
    const text = open('text') ?? this.point?.text ?? ''
    const analysis = withAnalysis ? (open('analysis') ?? this.analysis) : ''
    // A draft only grows, so its length tells whether it has changed.
    const length = this.landedLength + openLead.length + heading.length + text.length + analysis.length
    if (length === this.draftLength || length > FOLLOWED.draftLength) return
    this.draftLength = length
    const landed = this.landed.points
    const points = heading === '' && text === '' ? landed : [...landed, { heading, text }]
    draft(carriedOn({ lead, points }, analysis))
  }
}

/** Where a container stands that opens now; a reply to a later message keeps its summary under "answer". */
function placeWithin(parent: Container | undefined): Place {
  if (parent === undefined) return 'root'
  const { place, key } = parent
  switch (place) {
    case 'root':
      return key === 'answer' || key === 'summary' ? key : 'other'
    case 'answer':
      return key === 'summary' ? key : 'other'
    case 'summary':
      return key === 'points' ? key : 'other'
    case 'points':
      return 'point'
    case 'point':
    case 'other':
      return 'other'
  }
}
