/** Tells a vendor's refusal of the pictures apart from its other refusals of a request. */
import { isRecord } from '../../../shared/basics/is-record'
import { parseJson } from '../../../shared/basics/parse-json'
import { CONTENT_REFUSED_DETAIL, classifyRefusal } from '../call/classify-refusal'

/** The refusals that can be the pictures' fault. */
const CANDIDATES: readonly string[] = ['http_400', CONTENT_REFUSED_DETAIL]
const NOT_A_PICTURE_PROBLEM = /model_not_found|not_found_error|does not exist|invalid api key/i

/** Whether the same request could pass without its pictures. */
export function imageRefusalCandidate(status: number, body: string): boolean {
  if (status !== 400 || NOT_A_PICTURE_PROBLEM.test(body)) return false
  const reply = parseJson(body)
  if (!isRecord(reply) || !isRecord(reply['error'])) return false
  return (
    reply['error']['type'] === 'invalid_request_error' &&
    CANDIDATES.includes(classifyRefusal(status, body).detail)
  )
}
