/** Undoes the compression of a body, off the event loop and never beyond the cap. */
import { promisify } from 'node:util'
import { brotliDecompress, gunzip, inflate } from 'node:zlib'
import { errorCode } from '../../../shared/basics/error-code'
import type { PinnedResponse } from './fetch-deps'
import { headerOf } from './headers'

type DecodedBody =
  | { readonly bytes: Buffer }
  | { readonly failed: { readonly status: 'too_large' | 'unsupported_format'; readonly detail: string } }

/**
 * The whole lower-cased header value is the key, so a list such as "gzip, br" finds no decoder and
 * ends as unsupported_format.
 */
const DECODERS = new Map<string, (body: Buffer, options: { maxOutputLength: number }) => Promise<Buffer>>([
  ['gzip', promisify(gunzip)],
  ['x-gzip', promisify(gunzip)],
  ['deflate', promisify(inflate)],
  ['br', promisify(brotliDecompress)],
])

export function contentEncodingOf({ headers }: PinnedResponse): string {
  return headerOf(headers, 'content-encoding')?.toLowerCase() ?? ''
}

/**
 * A body that cannot be decoded comes back as a `failed` value, not as a rejection. An unencoded
 * body is handed on as it is.
 */
export async function decodeBody(response: PinnedResponse, maxBytes: number): Promise<DecodedBody> {
  const encoding = contentEncodingOf(response)
  if (encoding === '' || encoding === 'identity') return { bytes: response.body }

  const unsupported = {
    failed: { status: 'unsupported_format', detail: `content-encoding ${encoding}` },
  } as const
  const decode = DECODERS.get(encoding)
  if (decode === undefined) return unsupported
  try {
    return { bytes: await decode(response.body, { maxOutputLength: maxBytes }) }
  } catch (error) {
    // A compressed body that was cut at the cap breaks off in mid-stream, so its failure is a
    // matter of size. So is zlib's own error when the output would exceed `maxBytes`.
    const overCap = response.truncated || errorCode(error) === 'ERR_BUFFER_TOO_LARGE'
    return overCap ? { failed: { status: 'too_large', detail: 'decompressed body' } } : unsupported
  }
}
