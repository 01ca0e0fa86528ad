/**
 * The content of a reply in the Anthropic dialect, put together from its events: a vendor that pauses a long turn wants
 * it back unchanged before it goes on.
 */
import { isRecord } from '../../../shared/basics/is-record'
import { parseJson } from '../../../shared/basics/parse-json'
import { obj, type Payload, str } from './stream-payload'

type Block = {
  readonly begun: Payload
  text: string
  thinking: string
  signature: string
  /** The input of a tool, as pieces of its JSON text. */
  input: string
  readonly citations: unknown[]
}

export class ContentBlocks {
  private readonly blocks: Block[] = []

  begin(begun: Payload): void {
    this.blocks.push({ begun, text: '', thinking: '', signature: '', input: '', citations: [] })
  }

  /** Blocks come one after another, so a delta always belongs to the newest. */
  add(delta: Payload): void {
    const block = this.blocks.at(-1)
    if (block === undefined) return
    switch (delta['type']) {
      case 'text_delta':
        block.text += str(delta['text']) ?? ''
        return
      case 'thinking_delta':
        block.thinking += str(delta['thinking']) ?? ''
        return
      case 'signature_delta':
        block.signature += str(delta['signature']) ?? ''
        return
      case 'input_json_delta':
        block.input += str(delta['partial_json']) ?? ''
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

function wholeBlock({ begun, text, thinking, signature, input, citations }: Block): Payload {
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
