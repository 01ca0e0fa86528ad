/** A body on its way out: projected once more, whatever text it holds, and measured against the limits. */
import { isRecord } from '../../shared/basics/is-record'
import { parseJson } from '../../shared/basics/parse-json'
import { errorKindOf } from '../error-kind'
import { projectForSync } from '../projection/project'
import type { CloudRecord } from '../protocol/cloud-record'
import { MAX_RECORD_WIRE_BYTES } from '../protocol/limits'
import { canonicalStringify } from './canonical-json'
import type { QuestionBody } from './state'
import { bodyEnvelope } from './wire'

export const DEFAULT_VIEWJSON_ASSET_THRESHOLD_BYTES = 700 * 1024

export type MappingOptions = { readonly assetThresholdBytes?: number }

/** UTF-8 sizes: of the projected view text, and of the whole record as JSON. */
export type BodyCost = { readonly bytes: number; readonly wireBytes: number }

export class BodyTooLargeError extends Error {
  override readonly name = 'BodyTooLargeError'

  constructor(
    readonly bytes: number,
    readonly limit: number,
  ) {
    super(`body of ${bytes} bytes is above the limit of ${limit}`)
  }
}

export class ProjectionFailedError extends Error {
  override readonly name = 'ProjectionFailedError'

  constructor(readonly causeKind: string) {
    super('the view could not be projected, so it is not uploaded')
  }
}

/** A text that is no JSON object is passed on as it stands: the outgoing gate refuses it. */
export function projectedViewText(text: string): string {
  const view = parseJson(text)
  if (!isRecord(view)) return text
  try {
    return canonicalStringify(projectForSync(view))
  } catch (error) {
    throw new ProjectionFailedError(errorKindOf(error))
  }
}

export function measureBody(body: QuestionBody): BodyCost & { readonly record: CloudRecord } {
  const viewJSON = projectedViewText(body.viewJSON)
  const record = bodyEnvelope({ ...body, viewJSON })
  return { record, bytes: Buffer.byteLength(viewJSON), wireBytes: Buffer.byteLength(JSON.stringify(record)) }
}

export function bodyToRecord(body: QuestionBody, options: MappingOptions = {}): CloudRecord {
  const { record, ...cost } = measureBody(body)
  const excess = excessOf(cost, options)
  if (excess) throw new BodyTooLargeError(excess.bytes, excess.limit)
  return record
}

/** Null when the view cannot be projected. */
export function bodyCostOf(body: QuestionBody): BodyCost | null {
  try {
    const { bytes, wireBytes } = measureBody(body)
    return { bytes, wireBytes }
  } catch (error) {
    if (error instanceof ProjectionFailedError) return null
    throw error
  }
}

export function costIsTooLarge(cost: BodyCost, options: MappingOptions = {}): boolean {
  return excessOf(cost, options) !== undefined
}

function excessOf(cost: BodyCost, options: MappingOptions) {
  return [
    { bytes: cost.bytes, limit: options.assetThresholdBytes ?? DEFAULT_VIEWJSON_ASSET_THRESHOLD_BYTES },
    { bytes: cost.wireBytes, limit: MAX_RECORD_WIRE_BYTES },
  ].find(({ bytes, limit }) => bytes > limit)
}
