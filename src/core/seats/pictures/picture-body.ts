/** Puts the pictures of a call behind the prompt, in the form of the vendor's dialect. */
import { isRecord } from '../../../shared/basics/is-record'
import { parseJson } from '../../../shared/basics/parse-json'
import type { OutgoingPicture } from '../../materials/picture-plan-types'
import { picturesLines } from '../prompt/render-request'
import { DIRECT_MAX_BODY_BYTES, SeatBridgeError } from '../transport/seat-transport'
import type { VendorDialect } from '../vendors/vendor-api'

/** The request body with the pictures. Throws "bridge_request_invalid" for a body of another form. */
export function withPicturesInBody(
  body: string,
  dialect: VendorDialect,
  chosen: readonly OutgoingPicture[],
): string {
  const request = parseJson(body)
  if (!isRecord(request)) throw new SeatBridgeError('bridge_request_invalid')
  const changed = JSON.stringify({
    ...request,
    ...(dialect === 'openai-responses'
      ? { input: openAiInput(promptIn(request['input']), chosen) }
      : { messages: withPicturesInMessage(request['messages'], chosen) }),
  })
  if (Buffer.byteLength(changed) > DIRECT_MAX_BODY_BYTES) throw new SeatBridgeError('body_too_large')
  return changed
}

function withPicturesInMessage(messages: unknown, chosen: readonly OutgoingPicture[]): readonly unknown[] {
  const [first, ...others] = Array.isArray(messages) ? messages : []
  if (!isRecord(first) || first['role'] !== 'user') throw new SeatBridgeError('bridge_request_invalid')
  return [{ ...first, content: anthropicContent(blocksOf(first['content'], 'text'), chosen) }, ...others]
}

/** In the OpenAI dialect a text can stand for the whole turn. */
function promptIn(input: unknown): readonly unknown[] {
  const turn: unknown = Array.isArray(input) ? input[0] : { content: input }
  return blocksOf(isRecord(turn) ? turn['content'] : null, 'input_text')
}

/** A prompt is one text, or comes in blocks. */
function blocksOf(content: unknown, type: string): readonly unknown[] {
  if (typeof content === 'string') return [{ type, text: content }]
  if (!Array.isArray(content)) throw new SeatBridgeError('bridge_request_invalid')
  return content
}

export function anthropicContent(prompt: readonly unknown[], chosen: readonly OutgoingPicture[]) {
  return [
    ...prompt,
    { type: 'text', text: picturesNote(chosen) },
    ...chosen.map(({ mediaType, data }) => ({
      type: 'image',
      source: { type: 'base64', media_type: mediaType, data },
    })),
  ]
}

export function openAiInput(prompt: readonly unknown[], chosen: readonly OutgoingPicture[]) {
  return [
    {
      role: 'user',
      content: [
        ...prompt,
        { type: 'input_text', text: picturesNote(chosen) },
        ...chosen.map(({ mediaType, data }) => ({
          type: 'input_image',
          detail: 'auto',
          image_url: `data:${mediaType};base64,${data}`,
        })),
      ],
    },
  ]
}

/** Tells the model which picture is which: the lines of a prompt without the empty one that ends them there. */
export function picturesNote(chosen: readonly OutgoingPicture[]): string {
  return picturesLines(chosen).slice(0, -1).join('\n')
}
