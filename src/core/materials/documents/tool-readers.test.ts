/*
 * Drives two readers that hand a document to another program and checks the text, notes and errors
 * that come back. For pandoc, `readWith` puts a shell script of that name into a scratch folder
 * and builds the reader tools on that folder, so each test decides what the program prints. The
 * archives are built in memory with `zipOf`, down to the few XML parts a test needs. The RTF test
 * has no such script and runs what `chatReaderTools` finds on the system.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { sampleBytes } from '../../../../test/support/materials/sample-files'
import { zipOf } from '../../../../test/support/materials/zip'
import { farDeadline } from '../../../../test/support/patience'
import { scratchFolder } from '../../../../test/support/scratch-folder'
import { openZip } from '../containers/zip'
import { bodyOf } from '../material-reading'
import { CFB, MACRO_NOTE } from '../office-variants'
import { chatReaderTools } from '../tools'
import { readWithPandoc } from './pandoc-reader'
import { readWithTextutil } from './text-document-reader'

const TEMPLATE = zipOf({
  'word/glossary/document.xml':
    '<w:docPart><w:name w:val="Greeting"/><w:docPartBody><w:p><w:r><w:t>Dear all</w:t></w:r></w:p></w:docPartBody></w:docPart>',
})

/** `script` stands in for pandoc; null for none. */
function readWith(script: string | null, bytes: Buffer, format: string) {
  const folder = scratchFolder()
  // The mode makes the script executable. With null nothing is written, so the folder holds no
  // pandoc at all.
  if (script !== null) writeFileSync(join(folder, 'pandoc'), `#!/bin/sh\n${script}`, { mode: 0o755 })
  return readWithPandoc(bytes, format, farDeadline(), chatReaderTools(undefined, folder), (zip) =>
    openZip(zip),
  )
}

test('pandoc gets a variant as its family, in its sandbox; a template adds its building blocks', async () => {
  // The script prints its own arguments, so the body of the reading is the command line that
  // pandoc got. That shows "dotm" turned into `-f docx` and `input.docx`.
  const reading = await readWith('echo "$@"', TEMPLATE, 'dotm')
  expect(bodyOf(reading)).toMatch(
    /^--sandbox -f docx -t gfm --wrap=none \S+input\.docx\n\nTEMPLATE BUILDING BLOCKS\n\[building block\] Greeting\nDear all$/,
  )
  expect(reading.limitations).toEqual([
    expect.stringContaining('pandoc'),
    expect.stringContaining('glossary'),
    MACRO_NOTE,
  ])
})

test('what pandoc leaves out of a letter stands around its body', async () => {
  // The script prints only "The rent", so the header line can come only from the archive: the
  // reference "h" leads through the relationships to `h.xml`.
  const letter = zipOf({
    'word/document.xml': '<w:sectPr><w:headerReference r:id="h"/></w:sectPr>',
    'word/_rels/document.xml.rels': '<Relationship Id="h" Type="x/header" Target="h.xml"/>',
    'word/h.xml': '<w:p><w:r><w:t>Muster GmbH</w:t></w:r></w:p>',
  })
  expect(bodyOf(await readWith('echo The rent', letter, 'docx'))).toBe('[header]\nMuster GmbH\nThe rent')
})

// A bare `echo` prints a line break and nothing else, which counts as no text. The row with a
// password has no pandoc either, yet expects "encrypted" and not "UNAVAILABLE": encryption has to
// be noticed before the program is missed.
test.each([
  ['without pandoc', null, TEMPLATE, 'UNAVAILABLE'],
  ['without text', 'echo', TEMPLATE, 'NO_TEXT'],
  ['that is no archive', 'echo a', sampleBytes('lease.doc'), 'FAILED'],
  ['with a password', null, Buffer.concat([CFB, Buffer.from('EncryptedPackage', 'utf16le')]), 'encrypted'],
])('a Word file %s is not read', async (_, script, bytes, message) => {
  await expect(readWith(script, bytes, 'docx')).rejects.toThrow(message)
})

test('an RTF file is read in the words of the system that read it, and a blank one has no text', async () => {
  const tools = chatReaderTools()
  const read = (rtf: string) => readWithTextutil(Buffer.from(rtf), 'rtf', farDeadline(), tools)
  // Tool name and limitation depend on the system, so the expected values are taken from the same
  // tools object that does the reading.
  const { tool, limitation } = tools.documentTextWords
  expect(await read('{\\rtf1 Hello\\par}')).toMatchObject({
    text: `Hello\n\nEXTRACTION LIMITATIONS\n${limitation}`,
    tool,
  })
  await expect(read('{\\rtf1 \\par}')).rejects.toThrow('NO_TEXT')
})
