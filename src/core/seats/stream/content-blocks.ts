/**
 * The content of a reply in the Anthropic dialect, put together from its events: a vendor that pauses a long turn wants
 * it back unchanged before it goes on.
 */
import { isRecord } from '../../../shared/basics/is-record'
import { parseJson } from '../../../shared/basics/parse-json'
import { obj, type Payload, str } from './stream-payload'

/** The texts stay in the pieces in which they came, since hardly any reply is ever asked for them. */
type Block = {
  readonly begun: Payload
  readonly text: string[]
  readonly thinking: string[]
  readonly signature: string[]
  /** The JSON text of a tool's input. */
  readonly input: string[]
  readonly citations: unknown[]
}

export class ContentBlocks {
  private readonly blocks: Block[] = []

  begin(begun: Payload): void {
    this.blocks.push({ begun, text: [], thinking: [], signature: [], input: [], citations: [] })
  }

  /** Blocks come one after another, so a delta always belongs to the newest. */
  add(delta: Payload): void {
    const block = this.blocks.at(-1)
    if (block === undefined) return
    switch (delta['type']) {
      case 'text_delta':
        block.text.push(str(delta['text']) ?? '')
        return
      case 'thinking_delta':
        block.thinking.push(str(delta['thinking']) ?? '')
        return
      case 'signature_delta':
        block.signature.push(str(delta['signature']) ?? '')
        return
      case 'input_json_delta':
        block.input.push(str(delta['partial_json']) ?? '')
        return
      case 'citations_delta':
        block.citations.push(obj(delta['citation']))
    }
  }

  /** Without empty texts: the vendor writes them, but does not take them back. */
  toJSON(): readonly Payload[] {
    return this.blocks.map(wholeBlock).filter(({ type, text }) => type !== 'text' || text !== '')
  }
}

function wholeBlock({ begun, citations, ...pieces }: Block): Payload {
  const text = pieces.text.join('')
  const thinking = pieces.thinking.join('')
  const signature = pieces.signature.join('')
  const input = pieces.input.join('')
  const tool = input === '' ? undefined : parseJson(input)
  return {
    ...begun,
    ...(text !== '' && { text: (str(begun['text']) ?? '') + text }),
    ...(thinking !== '' && { thinking: (str(begun['thinking']) ?? '') + thinking }),
    ...(signature !== '' && { signature }),
    ...(isRecord(tool) && { input: tool }),
    ...(citations.length > 0 && { citations }),
  }
}
