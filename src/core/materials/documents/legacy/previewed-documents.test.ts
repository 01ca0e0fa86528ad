import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { SAMPLE_WORDS, sampleBytes, sampleFile } from '../../../../../test/support/materials/sample-files'
import { type ScriptedProgram, scriptedMac } from '../../../../../test/support/materials/scripted-mac'
import { zipOf } from '../../../../../test/support/materials/zip'
import { farDeadline } from '../../../../../test/support/patience'
import { bodyOf } from '../../material-reading'
import { chatReaderTools } from '../../tools'
import { readIwork } from '../iwork/read-iwork'
import { readLegacyOffice } from './read-legacy-office'

/**
 * The tools as they are off macOS. They are used as they stand, and as the base to which
 * withPreviews adds scripted previews.
 */
const portable = chatReaderTools(undefined, undefined, { platform: 'linux' })
const [COMPOUND, PDF] = [sampleBytes('lease.doc'), sampleBytes('lease.pdf')]

/** Writes a preview of those files; a file given as null is a link to one outside. */
function quickLook(files: Readonly<Record<string, string | Buffer | null>>): ScriptedProgram {
  // Skips the first two arguments, "-p" and "-o", and takes the folder and the document after
  // them.
  return ([, , folder = '', path = '']) => {
    const preview = join(folder, `${basename(path)}.qlpreview`)
    mkdirSync(preview)
    for (const [name, content] of Object.entries(files)) {
      // The target exists and has text, so only the check for a regular file keeps it out of the
      // reading.
      if (content === null) symlinkSync(sampleFile('lease.html'), join(preview, name))
      else writeFileSync(join(preview, name), content)
    }
    return {}
  }
}

/**
 * The text is handed over on stderr, as the value of an attribute.
 */
const indexing = (text: string) => () => ({ stderr: `kMDItemTextContent = "${text}";` })
/**
 * Gives the first of the two tab forms that the reader knows; the other, with SelectSheet, is
 * written out where it is needed.
 */
const tab = (name: string, n: number) =>
  `<div class="TabHeader">${name}</div>\n<a href="Attachment${n}.html">`
const silent = () => ({})

describe('old Office files', () => {
  test('a workbook is read sheet by sheet, without empty sheets and without following a link', async () => {
    // "Last" stands first in the page but is read last, since all tabs of the first form are
    // collected before those of the second. Attachment2 is never written and Attachment3 is a
    // link, so both sheets come out empty and are dropped. The title "input.xls" is the preview's
    // own and must not show up in the text.
    const mac = scriptedMac({
      qlmanage: quickLook({
        'Preview.html': `<a onclick="SelectSheet(0, 'Attachment4.html')" title="Last">${tab('R&amp;D', 1)}${tab('Empty', 2)}${tab('Link', 3)}`,
        'Attachment1.html': '<TITLE>input.xls</TITLE><p>250</p>',
        'Attachment3.html': null,
        'Attachment4.html': '<p>租金</p>',
      }),
    })
    const reading = await readLegacyOffice(COMPOUND, 'xls', farDeadline(), mac.tools)
    expect([bodyOf(reading), reading.tool]).toEqual([
      '[sheet] R&D\n250\n\n[sheet] Last\n租金',
      'macos-quicklook',
    ])
    // Quick Look gave text, so Spotlight is never started.
    expect(mac.commands()).toEqual(['/usr/bin/qlmanage -p -o quicklook input.xls'])
  })

  test('a Word file goes from way to way, and what Spotlight gives is partial', async () => {
    const mac = scriptedMac({
      // Fails outright, while qlmanage below runs but leaves no preview. Both lead on to the next
      // way.
      textutil: () => ({ exitCode: 1 }),
      qlmanage: silent,
      mdimport: indexing(' Rent '),
    })
    const reading = await readLegacyOffice(COMPOUND, 'doc', farDeadline(), mac.tools)
    expect([bodyOf(reading), reading.tool, reading.partial]).toEqual([
      'Rent',
      'macos-spotlight-importer',
      true,
    ])
    expect(mac.commands().at(-1)).toBe('/usr/bin/mdimport -t -d3 input.doc')
  })

  // For xls and doc, one program runs without giving text and the others are missing, so the file
  // gets the blame and not the tools. For ppt without programs, both ways are missing, 2 of 2. The
  // time-out ends the reading although Spotlight would have given "a". In the first xlsb row the
  // page from Quick Look is not used, since that way is not offered for xlsb; in the second the
  // bytes are no ZIP package, so no tool is asked.
  test.each<[string, string, Buffer, Record<string, ScriptedProgram>]>([
    ['xls', 'ATTACHMENT_NO_TEXT', COMPOUND, { mdimport: silent }],
    ['doc', 'resave_needed', COMPOUND, { textutil: silent }],
    ['ppt', 'ATTACHMENT_EXTRACTOR_UNAVAILABLE', COMPOUND, {}],
    [
      'ppt',
      'ATTACHMENT_EXTRACTION_TIMEOUT',
      COMPOUND,
      { qlmanage: () => ({ timedOut: true }), mdimport: indexing('a') },
    ],
    [
      'xlsb',
      'resave_needed',
      zipOf({ a: '' }),
      { qlmanage: quickLook({ 'Preview.html': 'a' }), mdimport: silent },
    ],
    ['xlsb', 'ATTACHMENT_EXTRACTION_FAILED', COMPOUND, { mdimport: indexing('a') }],
  ])('%s ends in %s', async (format, error, bytes, programs) => {
    await expect(readLegacyOffice(bytes, format, farDeadline(), scriptedMac(programs).tools)).rejects.toThrow(
      error,
    )
  })

  test('off macOS a Word file is read, and a workbook has no text', async () => {
    const { text, tool } = await readLegacyOffice(COMPOUND, 'doc', farDeadline(), portable)
    expect([tool, text.includes(SAMPLE_WORDS.zh), /mac/i.test(text)]).toEqual(['bundled-text', true, false])
    // There is no way at all to read a workbook here. Nothing was tried, so this does not count as
    // a missing tool.
    await expect(readLegacyOffice(COMPOUND, 'xls', farDeadline(), portable)).rejects.toThrow(
      'ATTACHMENT_NO_TEXT',
    )
  })
})

describe('iWork files', () => {
  // An empty index entry is enough, since only its name is looked up.
  const iwork = (members: Record<string, string | Buffer> = {}) =>
    zipOf({ 'Index/Document.iwa': '', ...members })
  /** Real PDFs are read, beside a Quick Look and a Spotlight that are scripted. */
  const withPreviews = (programs: Record<string, ScriptedProgram>) => {
    // Only the previews and the name of the PDF tool come from the scripted Mac.
    const { tools, commands } = scriptedMac(programs)
    return {
      tools: { ...portable, previews: tools.previews, previewPdfTool: tools.previewPdfTool },
      commands,
    }
  }

  // The broken "preview.pdf" comes first in the package, yet the one in QuickLook is read, because
  // the reader goes by its own order of names.
  test('off macOS the stored preview is read, and nothing speaks of a Mac', async () => {
    const reading = await readIwork(
      iwork({ 'preview.pdf': 'no', 'QuickLook/Preview.pdf': PDF }),
      'key',
      farDeadline(),
      portable,
    )
    expect(reading).toMatchObject({
      tool: 'stored-preview-pdf',
      partial: false,
      pictures: [{ label: 'page 1' }],
    })
    expect(reading.text).toContain(SAMPLE_WORDS.en)
    expect(reading.text).not.toMatch(/mac/i)
    expect(reading.limitations?.at(-1)).toMatch(/^Read from the preview PDF stored inside the Keynote file; /)
  })

  // In the first row the indexed line, once trimmed, already stands in the PDF, so nothing is
  // added. "Helvetica" does not, so the tool name gains "+spotlight".
  test.each([
    [` ${SAMPLE_WORDS.en}\\n\\n`, 'macos-quicklook-pdf'],
    ['Helvetica', 'macos-quicklook-pdf+spotlight'],
  ])('beside a stored preview only Spotlight is asked: %j', async (indexed, tool) => {
    const { tools, commands } = withPreviews({ mdimport: indexing(indexed) })
    expect(await readIwork(iwork({ 'preview.pdf': PDF }), 'pages', farDeadline(), tools)).toMatchObject({
      tool,
    })
    expect(commands()).toEqual(['/usr/bin/mdimport -t -d3 input.pages'])
  })

  // The stored preview is no PDF, so its reading fails and Quick Look takes over. The first sheet
  // names the same PDF twice and is read once; the second names a file that does not exist, which
  // is passed over, and then the PDF of the first sheet, which is read again under its own name.
  test('without one that can be read, each sheet is read from what Quick Look renders', async () => {
    const { tools } = withPreviews({
      qlmanage: quickLook({
        'Preview.html': tab('Rent', 1) + tab('Costs', 2),
        'Attachment1.html': '<img src="Attachment3.pdf"><img src="Attachment3.pdf">',
        'Attachment2.html': '<img src="Attachment9.pdf"><img src="Attachment3.pdf">',
        'Attachment3.pdf': PDF,
      }),
    })
    const {
      text,
      pictures,
      limitations = [],
    } = await readIwork(iwork({ 'preview.pdf': 'no' }), 'numbers', farDeadline(), tools)
    expect(text.match(/^\[sheet\] .*/gm)).toEqual(['[sheet] Rent', '[sheet] Costs'])
    expect(pictures?.map(({ label }) => label)).toEqual(['sheet "Rent" page 1', 'sheet "Costs" page 1'])
    // Both sheets come from the same PDF and so bring the same limitations, which must appear
    // once.
    expect(limitations).toEqual([...new Set(limitations)])
    expect(limitations.at(-1)).toMatch(/^Read from macOS Quick Look's rendering of the Numbers document; /)
  })

  // Quick Look is missing here, and that alone must not end the reading.
  test('with no pages at all, the indexed text is a partial reading', async () => {
    const reading = await readIwork(
      iwork(),
      'pages',
      farDeadline(),
      withPreviews({ mdimport: indexing('Rent') }).tools,
    )
    expect(reading).toMatchObject({ tool: 'macos-spotlight-importer', partial: true })
    expect(bodyOf(reading)).toBe('TEXT INDEXED BY MACOS SPOTLIGHT\nRent')
    expect(reading.limitations?.[0]).toBe(
      'No page rendering of the Pages document was available on this Mac.',
    )
  })

  // The locked file has a readable preview and is still refused, as the lock is checked first. The
  // second has a preview but no index, so it is not taken for an iWork file. The last is valid but
  // offers neither pages nor indexed text.
  test.each([
    ['encrypted', iwork({ '.iwph': '', 'preview.pdf': PDF })],
    ['ATTACHMENT_EXTRACTION_FAILED', zipOf({ 'preview.pdf': PDF })],
    ['resave_needed', iwork()],
  ])('is refused: %s', async (error, bytes) => {
    await expect(readIwork(bytes, 'pages', farDeadline(), portable)).rejects.toThrow(error)
  })
})
