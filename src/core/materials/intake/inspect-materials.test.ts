import { mkdirSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { workbookPackage } from '../../../../test/support/materials/packages'
import { SAMPLE_WORDS, sampleBytes } from '../../../../test/support/materials/sample-files'
import { zipOf } from '../../../../test/support/materials/zip'
import { scratchFolder } from '../../../../test/support/scratch-folder'
import { pngPicture } from '../../../../test/support/servers/sites'
import { bodyOf, type DocumentReader, textPieces } from '../material-reading'
import { CFB } from '../office-variants'
import { ChatReadRefusal, ExtractionError } from '../read-errors'
import { chatReaderTools } from '../tools'
import { runBounded } from '../tools/runners/run-bounded'
import { inspectMaterials } from './inspect-materials'
import { MaterialCache } from './material-cache'
import type { MaterialInspectOptions } from './reading'

vi.mock('node:fs/promises', async (load) => {
  const real = await load<typeof import('node:fs/promises')>()
  return { ...real, writeFile: vi.fn(real.writeFile) }
})

function fileOf(name: string, content: string | Buffer = 'x'): string {
  const path = join(scratchFolder(), name)
  writeFileSync(path, content)
  return path
}

function inspect(paths: readonly string[], options: Partial<MaterialInspectOptions> = {}) {
  const inputs = paths.map((path) => ({ path }))
  return inspectMaterials(inputs, { questionVersion: 1, now: () => 7, seesImages: true, ...options })
}

async function reasons(...call: Parameters<typeof inspect>) {
  return (await inspect(...call)).map((each) => (each.status === 'rejected' ? each.view.reason : null))
}

test.each([
  ['a.txt', '', 'empty'],
  ['a.txt', ' \n', 'empty'],
  ['a.txt', 'a\x01b', 'unreadable'],
  ['a.txt', 'a\fb', null],
  ['a.html', '<p>\0', 'unreadable'],
  ['a.html', '<script>x</script>', 'empty'],
  ['MAKEFILE', 'a\t\r\n\u0085', null],
])('%s holding %j: %s', async (name, content, reason) => {
  expect(await reasons([fileOf(name, content)])).toEqual([reason])
})

test('what is no plain file, or too large, or one too many, is refused before it is read', async () => {
  const folder = scratchFolder()
  const names = ['link.txt', 'a.pages', 'a.txt', 'docs']
  symlinkSync(fileOf('a.txt'), join(folder, 'link.txt'))
  for (const name of names.slice(1)) mkdirSync(join(folder, name))
  expect(await reasons(names.map((name) => join(folder, name)))).toEqual([
    'path_invalid',
    'resave_needed',
    'path_invalid',
    'unsupported_type',
  ])

  const large = fileOf('large.txt')
  truncateSync(large, 30_000_001)
  expect(await inspect([large])).toMatchObject([{ view: { reason: 'too_large', bytes: 30_000_001 } }])
  expect((await reasons(Array(16).fill(fileOf('a.txt')))).slice(14)).toEqual([null, 'too_many'])
})

test.each([
  ['a.doc', new ChatReadRefusal('encrypted'), 'encrypted'],
  ['a.doc', new TypeError('a fault'), 'extraction_failed'],
  ['a.doc', new ExtractionError('ATTACHMENT_NO_TEXT'), 'extraction_no_text'],
  ['a.xls', new ExtractionError('ATTACHMENT_NO_TEXT'), 'legacy_unreadable'],
  ['a.xls', new ExtractionError('ATTACHMENT_EXTRACTOR_UNAVAILABLE'), 'extractor_unavailable'],
  ['a.docx', new ExtractionError('ATTACHMENT_EXTRACTION_TIMEOUT'), 'extraction_timeout'],
])('%s whose reader throws %s is refused as %s', async (name, error, reason) => {
  const extract = () => Promise.reject(error)
  expect(await inspect([fileOf(name, CFB)], { extract })).toMatchObject([{ view: { reason, bytes: 8 } }])
})

test('a long text is decoded across its pieces, and cut once however often it is read', async () => {
  const path = fileOf('long.txt', `\ufeff😀${'字'.repeat(3_999_999)}`)
  const cache = new MaterialCache()
  const line = 'Truncated: the reading is at least 4000001 characters; only the first 4000000 were kept.'
  for (const _ of ['added', 'sent']) {
    const [file] = await inspect([path], { cache })
    if (file?.status !== 'read') throw new Error('refused')
    const { text: _, further, ...rest } = file.reading
    expect(rest).toEqual({
      tool: '',
      partial: true,
      sameNextTime: true,
      sourceChars: 4_000_000,
      limitations: [line],
    })
    expect(
      textPieces(file.reading).join('') === `😀${'字'.repeat(3_999_998)}\n\nEXTRACTION LIMITATIONS\n${line}`,
    ).toBe(true)
  }
})

/** As Office writes it: the address and the packing of each part stand above its type. */
const mailOf = (parts: Readonly<Record<string, string>>) =>
  [
    'Subject: Exported\r\nMIME-Version: 1.0\r\nContent-Type: multipart/related;\r\n\tboundary="x"\r\n\r\nA web archive.',
    ...Object.entries(parts).map(
      ([name, page]) =>
        `--x\r\nContent-Location: file:///C:/a_files/${name}\r\nContent-Transfer-Encoding: quoted-printable\r\nContent-Type: text/html; charset="windows-1252"\r\n\r\n${page}`,
    ),
    '--x\r\nContent-Type: image/png\r\n\r\nAAAA\r\n--x--',
  ].join('\r\n')

const listedSheet = (name: string, file: string) =>
  `<x:ExcelWorksheet><x:Name>${name}</x:Name><x:WorksheetSource HRef=3D"a_files/${file}"/></x:ExcelWorksheet>`
const MAIL = mailOf({ 'a.htm': '<p class=3Da>Rent: 1=\r\n.250 =80</p>' })
const SHEETS_MAIL = mailOf({
  'a.htm': `<xml>${listedSheet('R&amp;D', 'sheet001.htm')}${listedSheet('Empty', 'sheet002.htm')}${listedSheet('Food', 'sheet003.htm')}</xml><frameset>`,
  'tabstrip.htm': '<td>R&amp;D',
  'sheet001.htm': '<table><tr><td>Rent<td>250',
  'sheet002.htm': '<table>',
  'sheet003.htm': '<table><tr><td>Milk<td>2',
})
const XML_SHEETS = `<?xml version="1.0"?><?mso-application progid="Excel.Sheet"?>
<Workbook xmlns="urn:schemas-microsoft-com:office:spreadsheet" xmlns:ss="urn:schemas-microsoft-com:office:spreadsheet">
<DocumentProperties><Title>Rent</Title></DocumentProperties>
<Worksheet ss:Name="S1"><Table><Row><Cell><Data ss:Type="Number">250</Data></Cell></Row></Table></Worksheet></Workbook>`

test.each([
  ['a page', 'a.xls', '<table><tr><td>Rent</td><td>250</td></tr></table>', '| Rent | 250'],
  ['a page in a mail', 'a.doc', MAIL, 'Rent: 1.250 €'],
  ['a workbook in a mail', 'a.xls', SHEETS_MAIL, '[sheet] R&D\n| Rent | 250\n\n[sheet] Food\n| Milk | 2'],
  ['a workbook in XML', 'a.xls', XML_SHEETS, '[sheet] S1\n[S1!A1] 250'],
  ['a table of plain text', 'a.XLS', Buffer.from('\ufeffRent\t250 <a>', 'utf16le'), 'Rent\t250 <a>'],
  ['RTF', 'a.doc', '{\\rtf1 Rent 250\\par}', 'Rent 250'],
  ['a newer workbook', 'a.xls', workbookPackage(['<c><v>250</v></c>']), '[sheet] S1\n[S1!A1] 250'],
])('%s under the ending of an old Office file is read as what it is', async (_, name, content, body) => {
  const files = [fileOf(name, content), fileOf('a.zip', zipOf({ [name]: content }))]
  const [file, zip] = await inspect(files)
  if (file?.status !== 'read' || zip?.status !== 'read') throw new Error('refused')
  expect(bodyOf({ text: textPieces(file.reading).join('') })).toBe(body)
  expect(textPieces(zip.reading).join('')).toContain(`ARCHIVE MEMBER "${name}"\n${body}`)
  expect([file.fileName, file.extension]).toEqual([name, name.slice(2).toLowerCase()])
})

test('a notebook is read without the letters of its pictures, and as a text when it is none', async () => {
  const outputs = [{ output_type: 'display_data', data: { 'image/png': 'A'.repeat(200_000) } }]
  const notebook = JSON.stringify({ cells: [{ cell_type: 'code', source: 'plot()', outputs }] })
  const read = await inspect([fileOf('a.ipynb', notebook), fileOf('b.ipynb', 'plain')])
  const texts = read.map((file) => file.status === 'read' && textPieces(file.reading).join(''))
  expect(texts).toEqual([
    expect.stringMatching(
      /^\[code\]\nplot\(\)\n\n\[result\]\n\[picture 1: not read\]\n\nEXTRACTION LIMITATIONS\n/,
    ),
    'plain',
  ])
})

test('the length of a file that was read in part only is not known', async () => {
  const extract = async () => ({ text: 'x'.repeat(4_000_001), tool: 'own', partial: true })
  const [file] = await inspect([fileOf('huge.ods')], { extract })
  if (file?.status !== 'read') throw new Error('refused')
  expect(file.reading).toMatchObject({ partial: true })
  expect(file.reading).not.toHaveProperty('sourceChars')
})

test('a remembered reading is judged again, and a changed file is read again', async () => {
  const pictures = [{ label: 'page 1', png: pngPicture(8, 8).body }]
  const extract = vi.fn(async () => ({ text: '', tool: 'own', pictures }))
  const given = { extract, cache: new MaterialCache() }
  const path = fileOf('scan.pdf')
  expect(await reasons([path], given)).toEqual([null])
  expect(await reasons([path], { ...given, seesImages: false })).toEqual(['extraction_no_text'])
  expect(extract).toHaveBeenCalledTimes(1)
  writeFileSync(path, 'y')
  await inspect([path], given)
  expect(extract).toHaveBeenCalledTimes(2)
})

test('what was read in part is read again when it is attached again, but not by the send that follows', async () => {
  const extract = vi.fn(async () => ({ text: 'Rent', tool: 'own', partial: true }))
  const cache = new MaterialCache()
  const path = fileOf('a.odt')
  for (const given of [cache, cache, cache.scope()]) await inspect([path], { extract, cache: given })
  expect(extract).toHaveBeenCalledTimes(2)
})

test.each([
  ['a page', 'a.html', `<p>${'x'.repeat(4_000_001)}`],
  ['a workbook', 'a.xlsx', workbookPackage(['<c><v>1</v></c>'.repeat(50_001)])],
  ['a zip with a program in it', 'a.zip', zipOf({ 'a.txt': 'Rent', 'a.exe': 'x' })],
])('%s that would lack the same again is not read again when attached again', async (_, name, content) => {
  const cache = new MaterialCache()
  const path = fileOf(name, content)
  const readings = []
  for (const _ of ['attached', 'again']) {
    const [file] = await inspect([path], { cache })
    readings.push(file?.status === 'read' ? file.reading : null)
  }
  expect([readings[0]?.partial, readings[0] === readings[1]]).toEqual([true, true])
})

test.each([
  ['lease.svg', sampleBytes('lease.svg')],
  ['lease.zip', zipOf({ 'notes.txt': 'Notes', 'lease.pdf': sampleBytes('lease.pdf') })],
  ['lease.html', `<img src="data:image/png;base64,${sampleBytes('lease.png').toString('base64')}">`],
])('%s, attached while the disk is full, is refused, and read once there is room', async (name, content) => {
  const given = { cache: new MaterialCache() }
  const path = fileOf(name, content)
  const full = Object.assign(new Error('no space left on device'), { code: 'ENOSPC' })
  vi.mocked(writeFile).mockRejectedValueOnce(full)
  expect(await reasons([path], given)).toEqual(['disk_full'])
  const [file] = await inspect([path], given)
  if (file?.status !== 'read') throw new Error('refused')
  expect(textPieces(file.reading).join('')).toContain(SAMPLE_WORDS.en)
})

test('a large page is read again only when one of its pictures has changed', async () => {
  const runner = vi.fn(runBounded)
  const tools = async () => chatReaderTools(undefined, undefined, { runner })
  const given = { tools, cache: new MaterialCache() }
  const page = fileOf('a.html', `Rent<img src="a_files/b.png"><!--${'x'.repeat(2_000_000)}-->`)
  for (const _ of ['added', 'sent']) expect(await reasons([page], given)).toEqual([null])
  expect(runner).toHaveBeenCalledTimes(1)
  mkdirSync(join(dirname(page), 'a_files'))
  writeFileSync(join(dirname(page), 'a_files/b.png'), 'no picture')
  await inspect([page], given)
  expect(runner).toHaveBeenCalledTimes(2)
})

test('three files are read at a time, and the results keep their order', async () => {
  const release: (() => void)[] = []
  const extract: DocumentReader = (bytes) =>
    new Promise((resolve) => release.push(() => resolve({ text: String(bytes), tool: 'own' })))
  const texts = ['a', 'b', 'c', 'd']
  const batch = inspect(
    texts.map((text) => fileOf('a.odt', text)),
    { extract },
  )
  await expect.poll(() => release.length).toBe(3)
  await sleep(50)
  expect(release).toHaveLength(3)
  release[2]?.()
  await expect.poll(() => release.length).toBe(4)
  for (const each of release.reverse()) each()
  expect(await batch).toMatchObject(texts.map((text) => ({ reading: { text } })))
})
