/*
 * Builds small archives in memory, often with one field that lies, and checks what `openZip`
 * accepts, how it names members and how their bytes are read back. The refusals on opening come
 * from the directory alone; a wrong size or checksum shows only when that member is read. The last
 * test damages a real sample file instead, where just the kind of error is fixed, not its message.
 */
import { describe, expect, it } from 'vitest'
import { seededRandom } from '../../../../test/support/mangle'
import { SAMPLE_WORDS, sampleBytes } from '../../../../test/support/materials/sample-files'
import { type ZipMember, zipOf } from '../../../../test/support/materials/zip'
import { openZip } from './zip'
import { ZipError } from './zip-format'

const sound = zipOf({ a: 'text' })

/** The sound archive with a 16-bit field of its end record changed. */
function withEndFields(fields: Record<number, number>): Buffer {
  // A copy, since `sound` is shared by other cases.
  const bytes = Buffer.from(sound)
  // Keys are offsets within the end record. It is the last 22 bytes here because `sound` has no
  // comment, so key 10 is the total count.
  for (const [at, value] of Object.entries(fields)) bytes.writeUInt16LE(value, bytes.length - 22 + Number(at))
  return bytes
}

describe('opening an archive', () => {
  // The two counts, at 8 and 10, change together, or the difference would be reported as a
  // multi-disk archive. Where a member has two faults, the message shows which check comes first:
  // encryption before method 99. In the last case, 2 ** 29 bytes are exactly the 512 MiB allowed,
  // and the one byte of `b` exceeds them.
  it.each<[Buffer | ZipMember[], string]>([
    [[], 'not_zip: no local file header at offset 0 (got "PK\\u0005\\u0006")'],
    [sound.subarray(0, -1), 'truncated: end of central directory record not found'],
    [withEndFields({ 4: 1 }), 'unsupported: multi-disk archive'],
    [withEndFields({ 8: 0xffff, 10: 0xffff }), 'unsupported: ZIP64 archive'],
    [withEndFields({ 8: 20_001, 10: 20_001 }), 'entry_limit: too many zip entries: 20001 > 20000'],
    [withEndFields({ 12: 500 }), 'truncated: central directory extends past the end record'],
    [withEndFields({ 8: 2, 10: 2 }), 'truncated: central directory entry 1 is malformed'],
    [[{ name: 'a', flags: 1, method: 99 }], 'encrypted: encrypted member "a"'],
    [[{ name: 'a', method: 12 }], 'unsupported: compression method 12 for "a"'],
    [[{ name: 'a', size: 0xffffffff }], 'unsupported: ZIP64 member'],
    [[{ name: 'a/../b' }], 'unsafe_entry: traversal in member name: "a/../b"'],
    [[{ name: 'a\\..\\b' }], 'unsafe_entry: traversal in member name: "a/../b"'],
    [[{ name: '/a' }], 'unsafe_entry: absolute member name: "/a"'],
    [[{ name: 'C:a' }], 'unsafe_entry: drive letter in member name: "C:a"'],
    [[{ name: 'a', mode: 0o120777 }], 'unsafe_entry: symlink member "a"'],
    [[{ name: 'a' }, { name: 'a' }], 'unsafe_entry: duplicate member "a"'],
    [[{ name: 'a'.repeat(1_025) }], 'unsafe_entry: member name of 1025 bytes'],
    [
      [
        { name: 'a', size: 2 ** 29 },
        { name: 'b', size: 1 },
      ],
      'size_limit: uncompressed total exceeds 536870912',
    ],
  ])('refuses case %#', async (archive, message) => {
    await expect(openZip(Array.isArray(archive) ? zipOf(archive) : archive)).rejects.toMatchObject({
      message,
    })
  })

  it('takes odd but harmless names, and the longest comment', async () => {
    // Only a whole ".." segment is a traversal, which "a..b" is not. A comment of 65,535 bytes
    // puts the end record at the very last offset that the backward search tries.
    const archive = await openZip(zipOf({ 'a/./b': '', 'a//b': '', 'a..b/': '' }, 'x'.repeat(65_535)))
    expect([...archive.names()]).toEqual(['a/./b', 'a//b', 'a..b/'])
  })

  it('takes links and absolute names only among files that a user has packed, and no way out of them', async () => {
    const packed = (members: ZipMember[]) => openZip(zipOf(members), { ofUserFiles: true })
    // Backslashes become slashes before the leading "/" and "./" are stripped, so the fifth name
    // ends as "b/c". The dot of ".ssh" stays, as no slash follows it. Names that end up alike are
    // no duplicates, because the stored bytes are compared.
    const names = ['/', './', '/a', 'a', '\\\\b\\c', './/d', '/.ssh/e']
    const archive = await packed([...names.map((name) => ({ name })), { name: '/f', mode: 0o120777 }])
    const read = ['./', './', 'a', 'a', 'b/c', 'd', '.ssh/e', 'f']
    expect(archive.entries.map(({ name }) => name)).toEqual(read)
    expect(archive.entries.filter(({ isLink }) => isLink)).toEqual([archive.entry('f')])
    // Stripping comes before the name check, so what is left, such as "../a" or "C:/a", is still
    // refused.
    for (const name of ['/../a', './../a', '//C:/a']) {
      await expect(packed([{ name }])).rejects.toMatchObject({ code: 'unsafe_entry' })
    }
  })

  it('finds a member in any letter case, but the one of exactly that name first', async () => {
    const archive = await openZip(zipOf({ 'x/A.xml': 'A', 'x/a.xml': 'a', 'x/B.xml': 'B' }))
    // The index without letter case keeps the first entry, "x/A.xml". Were it asked first,
    // "x/a.xml" would give "A".
    const names = ['x/A.xml', 'x/a.xml', 'X/b.xml']
    expect(await Promise.all(names.map(async (name) => String(await archive.read(name))))).toEqual([
      'A',
      'a',
      'B',
    ])
    expect([archive.has('x/b.XML'), archive.has('x/c.xml')]).toEqual([true, false])
  })

  it('reads an archive to whose end something was added, and no record within its comment', async () => {
    const added = Buffer.concat([sound, Buffer.of(0)])
    expect(String(await (await openZip(added)).read('a'))).toBe('text')
    // The comment holds a whole end record, which the backward search meets first. Its own comment
    // does not end with the file, and its directory does not end where it stands, so the search
    // goes on to the real one.
    const comment = `${sound.subarray(-22).toString('latin1')}x`
    expect((await openZip(zipOf({ b: 'other' }, comment))).names()).toEqual(new Set(['b']))
  })

  it('keeps apart names in another code page that decode alike', async () => {
    // Neither name is valid UTF-8, and both decode to four replacement characters. Each member
    // holds its own name in hex, which tells them apart when read by entry; by name, only the
    // first could be reached.
    const members = ['b1a8b8e6', 'cafdbedd'].map((hex) => ({ name: Buffer.from(hex, 'hex'), data: hex }))
    const archive = await openZip(zipOf(members))
    expect(archive.names().size).toBe(1)
    const texts = await Promise.all(archive.entries.map(async (entry) => String(await archive.read(entry))))
    expect(texts).toEqual(['b1a8b8e6', 'cafdbedd'])
  })
})

describe('reading a member', () => {
  // With a declared size of 3, inflating stops at the output limit, while the stored member is
  // copied in full and fails the comparison afterwards. A size of 5 lets all four bytes inflate
  // and fails there too.
  it.each<[Partial<ZipMember>, RegExp]>([
    [{ size: 3 }, /^crc_mismatch: a does not inflate: /],
    [{ size: 5 }, /^crc_mismatch: a failed its CRC-32\/size check$/],
    [{ size: 3, method: 0 }, /failed its CRC-32/],
    [{ crc: 1 }, /failed its CRC-32/],
    [{ size: 101 }, /^size_limit: a is 101 bytes > 100$/],
    [{ name: 'other' }, /^missing_entry: a$/],
  ])('fails for %o and leaves the others readable', async (lie, message) => {
    const archive = await openZip(zipOf([{ name: 'a', data: 'text', ...lie }, { name: 'empty' }]))
    await expect(archive.read('a', 100)).rejects.toThrow(message)
    expect(await archive.read('empty')).toHaveLength(0)
  })

  it.each([0, 8])('gives a member of several megabytes, packed by method %i', async (method) => {
    // Seven bytes divide neither 512 KiB nor 1 MiB, so a piece repeated or out of place would
    // change the result.
    const data = Buffer.alloc(2_500_000, 'seven b')
    const archive = await openZip(zipOf([{ name: 'a', data, method }]))
    expect((await archive.read('a')).equals(data)).toBe(true)
  })

  it.each([0, 8])('gives pieces of a member packed by method %i, as many as are wanted', async (method) => {
    const data = Buffer.alloc(2_500_000, 'seven b')
    const members = [{ name: 'a', data, method }]
    // This cap holds for `read` only; `pieces` gives members of any size.
    const archive = await openZip(zipOf([...members, { name: 'lie', data, method, crc: 1 }]), {
      maxEntryBytes: 9,
    })
    const piecesOf = async (name: string, most: number) => {
      const pieces: Buffer[] = []
      // `push` returns the new count, so the loop stops after `most` pieces, and infinity never
      // stops it.
      for await (const piece of archive.pieces(name)) if (pieces.push(piece) === most) break
      return Buffer.concat(pieces)
    }
    expect((await piecesOf('a', Number.POSITIVE_INFINITY)).equals(data)).toBe(true)
    // A wrong checksum goes unnoticed by a caller who stops early; only reading to the end, as
    // below, reveals it.
    expect((await piecesOf('lie', 1)).length).toBeLessThan(data.length)
    await expect(piecesOf('lie', Number.POSITIVE_INFINITY)).rejects.toThrow(/failed its CRC-32/)
  })

  it('reads what the zip program wrote, and fails only in its own words when that is damaged', async () => {
    const original = sampleBytes('lease.zip')
    const readAll = async (bytes: Buffer) => {
      const archive = await openZip(bytes)
      return Promise.all(archive.entries.map((entry) => archive.read(entry)))
    }
    expect((await readAll(original)).join()).toContain(SAMPLE_WORDS.zh)
    const random = seededRandom(1)
    for (let round = 0; round < 300; round++) {
      const damaged = Buffer.from(original)
      // Hits one of the last 260 bytes; the fraction is dropped on storing. The new value may
      // equal the old or do no harm, so a round may also succeed.
      damaged[damaged.length - 1 - Math.floor(random() * 260)] = random() * 256
      await readAll(damaged).catch((error: unknown) => expect(error).toBeInstanceOf(ZipError))
    }
  })
})
