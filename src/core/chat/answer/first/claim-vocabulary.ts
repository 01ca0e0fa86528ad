/** The closed sets of words that describe a claim: its kind and the part of a deep answer that it serves. */
import {
  type ClaimKind,
  DEPTH_DIMENSIONS,
  type DepthDimension,
} from '../../../../shared/question/answer/first-answer'

/** A fact is true or false by itself; a view is the seat's own and stands on its reasoning. */
export function claimNature(kind: ClaimKind): 'fact' | 'view' {
  return kind === 'fact' || kind === 'calculation' ? 'fact' : 'view'
}

/** The dimensions that no claim serves, in their own order. */
export function missingDimensions(
  claims: readonly { readonly dimension?: DepthDimension | null }[],
): DepthDimension[] {
  const served = new Set(claims.map((claim) => claim.dimension))
  return DEPTH_DIMENSIONS.filter((dimension) => !served.has(dimension))
}
