/** Files that the real window must not take: each is told with its reason, and leaves nothing behind. */
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { CHAT_READ_LIMITS } from '../../src/core/materials/read-limits'
import { askingApplication } from '../support/app/asking'
import { entryIn, isDisabled } from '../support/app/looks'
import { roomOf } from '../support/app/room'
import { eventually } from '../support/eventually'
import { sampleBytes, sampleFile } from '../support/materials/sample-files'
import { zipOf } from '../support/materials/zip'
import { PATIENCE_MS } from '../support/patience'
import { processesWith } from '../support/processes'

/**
 * This text is put into the field before each test and has to be there still afterwards: a refusal
 * must not cost the user what was typed.
 */
const TYPED = 'What does it say?'

const { application, script, start } = await askingApplication()
const at = (...names: string[]) => join(application.folder, ...names)
for (const folder of ['temporary', 'programs']) mkdirSync(at(folder))
const run = await start({ TMPDIR: at('temporary'), KESTRANE_E2E_OFFICE_BIN: at('programs') })
const room = roomOf(run.page)
const rows = room.composer.getByRole('listitem')

function fileOf(name: string, content: string | Buffer): string {
  writeFileSync(at(name), content)
  return at(name)
}

/** A reader's command line names its working folder. */
const readersRunning = () => processesWith(at('temporary', 'kestrane-'))

async function expectRefusal(reason: string, timeout = PATIENCE_MS): Promise<void> {
  // Reading the text of rows this way needs exactly one row, as the locator is strict. Tests that
  // drop a second file therefore remove the first one before they expect a refusal.
  await expect.poll(() => rows.innerText(), { timeout }).toContain(`Not taken: ${reason}`)
  await isDisabled(room.button('Send')).toBe(true)
}

beforeEach(async () => {
  // The rows are addressed by position. Going from the last to the first keeps the positions of
  // those still to be removed valid.
  for (const row of (await rows.all()).reverse()) await row.getByRole('button').click()
  await room.field.fill(TYPED)
})

// Holds for every test here: the typed text is kept, no vendor was called, no question was stored,
// and neither working folders nor readers are left. The chat folder may not exist at all, which
// counts as empty.
afterEach(async () => {
  const questions = join(application.profile, 'chat')
  await entryIn(room.field).toBe(TYPED)
  expect(script.calls).toEqual([])
  expect(existsSync(questions) ? readdirSync(questions) : []).toEqual([])
  expect(readdirSync(at('temporary')).filter((name) => name.startsWith('kestrane-'))).toEqual([])
  await eventually(() => expect(readersRunning()).toEqual([]))
})

/**
 * Builds the smallest package that passes as a Word file. Its only text is the entity e9; the
 * declarations that give it a meaning, if there are any, go in front of the root element.
 */
function wordFile(declarations: string): Buffer {
  const schemas = 'http://schemas.openxmlformats.org'
  return zipOf({
    '[Content_Types].xml': `<Types xmlns="${schemas}/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/word/document.xml" ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>`,
    '_rels/.rels': `<Relationships xmlns="${schemas}/package/2006/relationships"><Relationship Id="r1" Type="${schemas}/officeDocument/2006/relationships/officeDocument" Target="word/document.xml"/></Relationships>`,
    'word/document.xml': `${declarations}<w:document xmlns:w="${schemas}/wordprocessingml/2006/main"><w:body><w:p><w:r><w:t>&e9;</w:t></w:r></w:p></w:body></w:document>`,
  })
}

const FAILED = 'no text could be extracted'
const onMac = process.platform === 'darwin'
const NO_PREVIEW = zipOf({ 'Index/Document.iwa': 'x' })
/**
 * 64 MiB of the character 0, which shrink to very little in an archive.
 */
const ZEROS = Buffer.alloc(64 * 1024 * 1024, '0')

// The second archive of zeros claims a size of 100 bytes for its 64 MiB, so the reader cannot go
// by what the archive says. In climbing.zip the path that leads out of the folder condemns the
// whole archive, although a.txt is in order.
test.each([
  ['locked.pdf', 'the file is password-protected', sampleBytes('locked.pdf')],
  ['cut.pdf', FAILED, sampleBytes('lease.pdf').subarray(0, 9_000)],
  ['bomb.zip', 'Content exceeds the extraction limit', zipOf({ 'a.txt': ZEROS })],
  ['lying-bomb.zip', FAILED, zipOf([{ name: 'a.txt', data: ZEROS, size: 100 }])],
  ['climbing.zip', FAILED, zipOf({ 'a.txt': 'a', '../x': 'x' })],
  ['empty.key', onMac ? 'macOS cannot read' : 'this file cannot be read on this computer', NO_PREVIEW],
])('%s: %s', async (name, reason, content) => {
  await room.drop(fileOf(name, content))
  await expectRefusal(reason)
})

test('a Word file is refused for entities that would come to a gigabyte, and only for them', async () => {
  // Each entity repeats the one before it ten times. With e0 as a single "x", e1 comes to 10
  // characters, e2 to 100 and e9 to 1,000,000,000.
  const entities = Array.from({ length: 9 }, (_, n) => `<!ENTITY e${n + 1} "${`&e${n};`.repeat(10)}">`)
  // The same document without declarations is read first, so the later refusal must be due to the
  // entities and not to the way the package is made.
  await room.drop(fileOf('sound.docx', wordFile('')))
  await expect.poll(() => rows.innerText()).toMatch(/\d char/)
  await room.button('Remove sound.docx').click()
  await room.drop(fileOf('bomb.docx', wordFile(`<!DOCTYPE d [<!ENTITY e0 "x">${entities.join('')}]>`)))
  await expectRefusal(FAILED)
})

test('a folder is called one', async () => {
  mkdirSync(at('Holiday 2024'))
  await room.drop(at('Holiday 2024'))
  // The folder gets a notice in the status and not a row with a reason, so expectRefusal() does
  // not serve here.
  await expect
    .poll(() => room.composer.getByRole('status').allInnerTexts())
    .toContain("Holiday 2024 (not taken: Folders can't be attached)")
})

test('a link is not followed, not even one that takes the place of a file that was read', async () => {
  symlinkSync(sampleFile('lease.txt'), at('link.txt'))
  await room.drop(at('link.txt'))
  await expectRefusal('invalid path')
  // This takes away the row only. The link stays on disk, where the rename below needs it.
  await room.button('Remove link.txt').click()

  await room.drop(fileOf('notes.txt', 'My notes'))
  // "My notes" has 8 characters. The word boundary keeps a number such as 18 from matching.
  await expect.poll(() => rows.innerText()).toMatch(/\b8 char/)
  // Renaming moves the link itself and not its target, so notes.txt is now a link although a plain
  // file was read under that name. Sending has to look at the path again to notice.
  renameSync(at('link.txt'), at('notes.txt'))
  await room.send(TYPED)
  await expectRefusal('invalid path')
})

test('a file that is replaced while it is read', async () => {
  const content = Buffer.alloc(1_000_000, 'a')
  const path = fileOf('moving.txt', content)
  let replacing = true
  // Writes a spare file and moves it over the path, again and again. The content is the same each
  // time, so only the exchange of the file itself can give it away.
  const replace = async (spare: string) => {
    while (replacing) {
      await writeFile(spare, content)
      await rename(spare, path)
    }
  }
  const replacers = Promise.all(['one', 'two', 'three'].map((name) => replace(at(name))))
  try {
    // A reading may slip in between two replacements, and is then sound.
    const attempt = async () => {
      for (const row of await rows.all()) await row.getByRole('button').click()
      await room.drop(path)
      const shown = async () => (await rows.allInnerTexts()).join()
      await expect.poll(shown).toMatch(/Not taken|\d char/)
      // A reading that slipped through throws here, and waitFor drops the file anew.
      expect(await shown()).toContain('Not taken')
    }
    await vi.waitFor(attempt, { timeout: 3 * PATIENCE_MS })
  } finally {
    // The loops end only when this flag falls, so it has to happen before they are awaited. In the
    // finally block it also happens after a failure; otherwise the files would go on changing
    // under later tests.
    replacing = false
    await replacers
  }
  await expectRefusal('could not be read')
})

test('a reader that hangs is ended with all that it started', async () => {
  const hanging = `#!${process.execPath}
    process.on('SIGTERM', () => {})
    setInterval(() => {}, 1000)
    if (!process.argv.includes('offspring')) {
      require('node:child_process').spawn(__filename, [...process.argv.slice(2), 'offspring'], { stdio: 'inherit' })
    }`
  writeFileSync(at('programs', 'pandoc'), hanging, { mode: 0o755 })
  await room.drop(sampleFile('lease.docx'))
  await eventually(() => expect(readersRunning()).toHaveLength(2))
  await expectRefusal('Text extraction timed out', CHAT_READ_LIMITS.fileMs + PATIENCE_MS)
  // Another Word file read in this run would otherwise meet the hanging reader again.
  rmSync(at('programs', 'pandoc'))
})
