/** Which columns of a sheet are hidden. The first is 0. */
const MOST_COLUMNS = 16_384

export class HiddenColumns {
  private readonly marks = new Uint8Array(MOST_COLUMNS)

  add(first: number, count: number): void {
    this.marks.fill(1, first, first + count)
  }

  has(column: number): boolean {
    return this.marks[column] === 1
  }
}
