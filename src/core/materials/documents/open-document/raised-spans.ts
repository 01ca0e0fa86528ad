/** Which words of an OpenDocument text stand above the line. Their style says so, and it is defined before them. */
import { raisedDigits } from '../../../../shared/basics/raised-digits'
import type { XmlToken } from '../../containers/xml-tokens'

export class RaisedSpans {
  private readonly styles = new Set<string>()
  private style = ''
  /** For each open span whether it is raised. */
  private readonly spans: boolean[] = []
  private raised = 0
  /** Around each open note, which stands inside the span that raises its sign. */
  private readonly aroundNotes: number[] = []

  /** To be told of every tag, from the start of the content on. */
  meet({ name, attrs, close, self }: XmlToken): void {
    if (name === 'style:style') this.style = attrs.get('style:name') ?? ''
    else if (name === 'style:text-properties') {
      if (isRaised(attrs.get('style:text-position'))) this.styles.add(this.style)
    } else if (name === 'text:span' && !self) {
      if (close) this.raised -= Number(this.spans.pop() ?? false)
      else {
        const isOpen = this.styles.has(attrs.get('text:style-name') ?? '')
        this.spans.push(isOpen)
        this.raised += Number(isOpen)
      }
    } else if (name === 'text:note' && !self) {
      if (!close) this.aroundNotes.push(this.raised)
      this.raised = close ? (this.aroundNotes.pop() ?? 0) : 0
    }
  }

  /** The text as it stands in the open spans. */
  shown(text: string): string {
    return this.raised > 0 ? raisedDigits(text) : text
  }
}

/** "super 58%", or a height such as "33% 58%". */
function isRaised(position = ''): boolean {
  return position.startsWith('super') || Number.parseFloat(position) > 0
}
