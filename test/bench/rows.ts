/** One measured value, and the aim it has when it has one. */
export type Row = {
  readonly name: string
  readonly value: number
  readonly unit: string
  /** The value must not be above it. */
  readonly limit?: number
}

export function median(values: readonly number[]): number {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN
}

/** Nothing may hold the event loop for longer than 50 ms. */
export function holdRow(name: string, held: number): Row {
  return { name: `${name}, loop held`, value: held, unit: 'ms', limit: 50 }
}
