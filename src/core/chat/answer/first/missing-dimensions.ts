/** The parts that a deep answer should have, held against those that its claims serve. */
import { DEPTH_DIMENSIONS, type DepthDimension } from '../../../../shared/question/answer/first-answer'

/** The dimensions that no claim serves, in their own order. */
export function missingDimensions(
  claims: readonly { readonly dimension?: DepthDimension | null }[],
): DepthDimension[] {
  const served = new Set(claims.map((claim) => claim.dimension))
  return DEPTH_DIMENSIONS.filter((dimension) => !served.has(dimension))
}
