/**
 * The text that is read out of a container. One shared string in every cell, or one cell that repeats, makes
 * gigabytes of a small file; so our own readers may give no more than an outside program may.
 */
import { ExtractionError } from '../read-errors'
import { READER_OUTPUT_BYTES } from '../read-limits'
import { TextBuilder } from './long-text'

export function assertWithinOutput(characters: number): void {
  if (characters > READER_OUTPUT_BYTES) throw new ExtractionError('ATTACHMENT_EXTRACTION_LIMIT')
}

export class BoundedLines {
  private readonly builder = new TextBuilder()
  count = 0

  constructor(private readonly separator = '\n') {}

  hasRoomFor(characters: number): boolean {
    return this.builder.length + characters <= READER_OUTPUT_BYTES
  }

  add(line: string): void {
    assertWithinOutput(this.builder.length + line.length)
    this.builder.add(this.count++ === 0 ? line : this.separator + line)
  }

  text(): string {
    return this.builder.text()
  }
}
