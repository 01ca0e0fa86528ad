/** The bound on nesting that lets every other walk of a view recurse. */

const MAX_DEPTH = 100

export class ProjectionDepthError extends Error {
  override readonly name = 'ProjectionDepthError'

  constructor() {
    super(`the view is nested deeper than ${MAX_DEPTH} levels`)
  }
}

/** The view itself is level 1. */
export function checkDepth(view: object): void {
  const waiting = [{ value: view, level: 1 }]
  for (let next = waiting.pop(); next !== undefined; next = waiting.pop()) {
    if (next.level > MAX_DEPTH) throw new ProjectionDepthError()
    for (const value of Object.values(next.value)) {
      if (typeof value === 'object' && value !== null) waiting.push({ value, level: next.level + 1 })
    }
  }
}
