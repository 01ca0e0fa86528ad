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
      ? { input: openAiInput(promptOf(request['input']), chosen) }
      : { messages: withPicturesInMessage(request['messages'], chosen) }),
  })
  if (Buffer.byteLength(changed) > DIRECT_MAX_BODY_BYTES) throw new SeatBridgeError('body_too_large')
  return changed
}

function withPicturesInMessage(messages: unknown, chosen: readonly OutgoingPicture[]): readonly unknown[] {
  const [first, ...others] = Array.isArray(messages) ? messages : []
  if (!isRecord(first) || first['role'] !== 'user') throw new SeatBridgeError('bridge_request_invalid')
  return [{ ...first, content: anthropicContent(promptOf(first['content']), chosen) }, ...others]
}

function promptOf(text: unknown): string {
  if (typeof text !== 'string') throw new SeatBridgeError('bridge_request_invalid')
  return text
}

export function anthropicContent(prompt: string, chosen: readonly OutgoingPicture[]) {
  return [
    { type: 'text', text: prompt },
    { type: 'text', text: picturesNote(chosen) },
    ...chosen.map(({ mediaType, data }) => ({
      type: 'image',
      source: { type: 'base64', media_type: mediaType, data },
    })),
  ]
}

export function openAiInput(prompt: string, chosen: readonly OutgoingPicture[]) {
  return [
    {
      role: 'user',
      content: [
        { type: 'input_text', text: prompt },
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
