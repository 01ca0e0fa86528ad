/** Puts the pictures of a call behind the prompt, in the form of the vendor's dialect. */
import { Blob } from 'node:buffer'
import { randomUUID } from 'node:crypto'
import { isRecord } from '../../../shared/basics/is-record'
import { parseJson } from '../../../shared/basics/parse-json'
import type { OutgoingPicture, PicturePlan, SkippedPicture } from '../../materials/picture-plan-types'
import type { VendorDialect } from '../../vendors/vendor-api'
import { picturesLines } from '../prompt/render-request'
import { DIRECT_MAX_BODY_BYTES, type RequestBody, SeatBridgeError } from '../transport/seat-transport'

/** A picture whose data is put in later. */
type PlacedPicture = Pick<OutgoingPicture, 'mediaType'> & { readonly data: string }

/** The request body with the pictures. Throws "bridge_request_invalid" for a body of another form. */
export function withPicturesInBody(body: RequestBody, dialect: VendorDialect, plan: PicturePlan): Blob {
  const request = typeof body === 'string' ? parseJson(body) : null
  if (!isRecord(request)) throw new SeatBridgeError('bridge_request_invalid')
  // No prompt can hold it, since it is made only now.
  const place = randomUUID()
  const pictures = plan.chosen.map(({ mediaType }) => ({ mediaType, data: place }))
  const note = picturesNote(plan)
  const text = JSON.stringify({
    ...request,
    ...(dialect === 'openai-responses'
      ? { input: openAiInput(promptIn(request['input']), note, pictures) }
      : { messages: withPicturesInMessage(request['messages'], note, pictures) }),
  })
  const [start = '', ...rest] = text.split(place)
  const changed = new Blob([start, ...plan.chosen.flatMap(({ data }, index) => [data, rest[index] ?? ''])])
  if (changed.size > DIRECT_MAX_BODY_BYTES) throw new SeatBridgeError('body_too_large')
  return changed
}

function withPicturesInMessage(
  messages: unknown,
  note: string,
  pictures: readonly PlacedPicture[],
): readonly unknown[] {
  const [first, ...others] = Array.isArray(messages) ? messages : []
  if (!isRecord(first) || first['role'] !== 'user') throw new SeatBridgeError('bridge_request_invalid')
  const content = anthropicContent(blocksOf(first['content'], 'text'), note, pictures)
  return [{ ...first, content }, ...others]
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

function anthropicContent(prompt: readonly unknown[], note: string, pictures: readonly PlacedPicture[]) {
  return [
    ...prompt,
    { type: 'text', text: note },
    ...pictures.map(({ mediaType, data }) => ({
      type: 'image',
      source: { type: 'base64', media_type: mediaType, data },
    })),
  ]
}

function openAiInput(prompt: readonly unknown[], note: string, pictures: readonly PlacedPicture[]) {
  return [
    {
      role: 'user',
      content: [
        ...prompt,
        { type: 'input_text', text: note },
        ...pictures.map(({ mediaType, data }) => ({
          type: 'input_image',
          detail: 'auto',
          image_url: `data:${mediaType};base64,${data}`,
        })),
      ],
    },
  ]
}

/** The materials that are pictures and do not go with the call. */
export function leftOut({ skipped }: PicturePlan): {
  /** They made room for later ones, and went with the calls of earlier messages. */
  readonly earlier: readonly SkippedPicture[]
  /** Something is wrong with them. */
  readonly unfit: readonly SkippedPicture[]
} {
  const own = skipped.filter(({ label }) => label === null)
  return {
    earlier: own.filter(({ reason }) => reason === 'no_room').reverse(),
    unfit: own.filter(({ reason }) => reason !== 'no_room').reverse(),
  }
}

/** Tells the model which picture is which, and which it is not shown; empty when there is none of either. */
export function picturesNote(plan: PicturePlan): string {
  const { earlier, unfit } = leftOut(plan)
  const ids = (pictures: readonly SkippedPicture[]) => pictures.map(({ id }) => id).join(', ')
  return [
    // In a prompt an empty line ends them.
    ...picturesLines(plan.chosen).slice(0, -1),
    ...(earlier.length === 0
      ? []
      : [
          `EARLIER PICTURES (no longer attached; what earlier answers say of them was written in view of them): ${ids(earlier)}`,
        ]),
    ...(unfit.length === 0
      ? []
      : [`PICTURES THAT CANNOT BE SHOWN (do not guess what is in them): ${ids(unfit)}`]),
  ].join('\n')
}
