/** The streams of a compound file, which is a small file system of its own. */
import { createRequire } from 'node:module'
import type { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'

type CompoundFile = {
  read(): Promise<unknown>
  readonly _directoryTree: { readonly root: { readonly streams: Readonly<Record<string, object>> } }
  stream(name: string): Readable
}

/**
 * Gives a stream by its name, or nothing of one that the file lacks. The library minds the case of the names, which the
 * format does not. Its own reading of a Word text is of no use: it takes spread out letters for deleted ones, and gives
 * up on a damaged bookmark.
 */
export async function streamsOf(bytes: Buffer): Promise<(name: string) => Promise<Buffer>> {
  const require = createRequire(import.meta.url)
  const File: new (reader: object) => CompoundFile = require('word-extractor/lib/ole-compound-doc')
  const Reader: new (bytes: Buffer) => object = require('word-extractor/lib/buffer-reader')
  const file = new File(new Reader(bytes))
  await file.read()
  const names = Object.keys(file._directoryTree.root.streams)
  return async (wanted) => {
    const name = names.find((each) => each.toLowerCase() === wanted.toLowerCase())
    return name === undefined ? Buffer.alloc(0) : await buffer(file.stream(name))
  }
}
