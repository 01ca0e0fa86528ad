import { describe, expect, it } from 'vitest'
import { officePackage, workbookPackage } from '../../../../../test/support/materials/packages'
import { SAMPLE_WORDS, sampleBytes } from '../../../../../test/support/materials/sample-files'
import { zipOf } from '../../../../../test/support/materials/zip'
import { farDeadline } from '../../../../../test/support/patience'
import { openZip } from '../../containers/zip'
import { bodyOf } from '../../material-reading'
import { CFB, MACRO_NOTE } from '../../office-variants'
import { officeText } from './office-text'
import { precheckOfficeBuffer } from './precheck'
import { readXlsxWorkbook } from './workbook'

const read = (bytes: Buffer, format: string) => officeText(bytes, format, farDeadline())
const linesOf = async (bytes: Buffer, format: string) => bodyOf(await read(bytes, format)).split('\n')
const run = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`
const paragraph = (text: string) => `<w:p>${run(text)}</w:p>`
const word = (parts = {}) => officePackage('docx', paragraph('a'), parts)
const numbers = (count: number) => '<c r="A1"><v>1</v></c>'.repeat(count)
const SCHEMAS = 'http://schemas.openxmlformats.org'
const TYPES = `${SCHEMAS}/officeDocument/2006/relationships`
const BY_EXTENSION = `<Types xmlns="${SCHEMAS}/package/2006/content-types"><Default Extension="XML"
  ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>`
const relationships = (inner: string) =>
  `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${inner}</Relationships>`
const mainAt = (attributes: string) => ({
  '_rels/.rels': relationships(`<Relationship Type="${TYPES}/officeDocument" ${attributes}/>`),
})

describe('the text of an Office file', () => {
  it.each(['docx', 'xlsx', 'pptx'])('is read from a %s that an office suite wrote', async (format) => {
    const { text, tool, partial } = await read(sampleBytes(`lease.${format}`), format)
    expect(text).toContain(SAMPLE_WORDS.en)
    expect(text).toContain(SAMPLE_WORDS.zh)
    expect({ tool, partial }).toEqual({ tool: 'bundled-ooxml', partial: false })
  })

  it('goes on after a text box, and holds the box once', async () => {
    const box = `<w:txbxContent>${paragraph('B')}<w:p/>${paragraph('C')}</w:txbxContent>`
    const twice = `<mc:Choice>${box}</mc:Choice><mc:Fallback>${box}</mc:Fallback>`
    const body = [box, twice, `<mc:Fallback>${box}</mc:Fallback>`].map(
      (inner) => `<w:p>${run('A')}${inner}${run('D')}</w:p>`,
    )
    const bytes = officePackage('docx', `${body.join('')}${paragraph(' ')}${paragraph(' E &amp; F ')}`)
    expect(await linesOf(bytes, 'docx')).toEqual(['A B C D', 'A B C D', 'A B C D', 'E & F'])
  })

  it('keeps apart what a tab or a line break parts', async () => {
    const runs = `${run('1')}<w:tab/>${run('2')}<w:br w:type="page"/>${run('3')}<w:tab w:pos="9"/>${run('4')}`
    expect(await linesOf(officePackage('docx', `<w:p>${runs}</w:p>`), 'docx')).toEqual(['1\t2 34'])
  })

  it('keeps a hyphen that does not break, and has moved text only in its new place', async () => {
    const runs = [
      `${run('10')}<w:noBreakHyphen/>${run('20')}<w:ptab w:alignment="right"/>${run('30')}`,
      `<w:pPr><w:moveFrom w:id="1"/></w:pPr><w:moveFrom w:id="2">${run('5 ')}</w:moveFrom>${run('days')}`,
      `<w:moveTo w:id="3">${run('5 ')}</w:moveTo>${run('weeks')}`,
    ]
    const bytes = officePackage('docx', runs.map((each) => `<w:p>${each}</w:p>`).join(''))
    expect(await linesOf(bytes, 'docx')).toEqual(['10\u201120\t30', 'days', '5 weeks'])
  })

  it.each([
    ['Symbol', 'F06D', 'μ'],
    ['Symbol', '00a3', '≤'],
    ['Symbol', 'F03C', '<'],
    ['Symbol', 'F0FF', '\ufffd'],
    ['Wingdings', 'F06D', '\ufffd'],
    ['MS Gothic', '2612', '☒'],
    ['MS Gothic', 'D800', '\ufffd'],
    ['Unheard Of', 'F0FE', '\ufffd'],
  ])('keeps the sign of the font %s at %s', async (font, place, sign) => {
    const runs = `${run('5 ')}<w:r><w:sym w:font="${font}" w:char="${place}"/></w:r>${run('g')}`
    expect(await linesOf(officePackage('docx', `<w:p>${runs}</w:p>`), 'docx')).toEqual([`5 ${sign}g`])
  })

  it('holds the building blocks of a template, and tells of macros last', async () => {
    const block = (name: string, body: string) =>
      `<w:docPart>${name}<w:docPartBody>${body}</w:docPartBody></w:docPart>`
    const glossary =
      block('<w:name w:val=" Hello "/>', paragraph('a')) + block('', '') + block('', paragraph('b'))
    const parts = { 'word/glossary/document.xml': glossary, 'word/vbaProject.bin': '' }
    const reading = await read(officePackage('dotm', '', parts), 'dotm')
    expect(bodyOf(reading)).toBe(
      'TEMPLATE BUILDING BLOCKS\n[building block] Hello\na\n\n[building block] (unnamed)\nb',
    )
    expect(reading.limitations?.slice(1)).toEqual([
      'Template building blocks (word/glossary) read as paragraph text.',
      MACRO_NOTE,
    ])
  })

  it('gives cells as they are stored', async () => {
    const cells = `<c r="A1" t="s"><v>1</v></c><c r="A2" t="s"><v>9</v></c><c><v>5</v></c><c r="A3"/>
      <c r="A4"><f>A1&lt;2</f></c><c r="A5"><f t="shared"/><v>7</v></c><c r="A6" t="inlineStr"><is><t>in</t></is></c>
      <c r="A7" t="str"><f>""</f><v></v></c><c r="A8"><f>A1</f><v></v></c>`
    const bytes = officePackage(
      'xlsx',
      '<sheet name="S" sheetId="1" x:id="far"/><sheet name="Gone" sheetId="2"/>',
      {
        'xl/_rels/workbook.xml.rels': relationships(
          `<Relationship Id="far" Type="${TYPES}/worksheet" Target="x/../worksheets/sheet7.xml"/>`,
        ),
        'xl/worksheets/sheet7.xml': cells,
        'xl/sharedStrings.xml': `<si/><si>${run('rich')}${run('ly')}</si>`,
      },
    )
    expect(await linesOf(bytes, 'xlsx')).toEqual([
      '[sheet] S',
      '[S!A1] richly',
      '[S!A2] 9',
      '[S!B2] 5',
      '[S!A4] formula=A1<2; cached=UNCALCULATED',
      '[S!A5] formula=; cached=7',
      '[S!A6] in',
      '[S!A7] formula=""; cached=',
      '[S!A8] formula=A1; cached=UNCALCULATED',
      '[sheet] Gone',
    ])
  })

  it.each([
    [[numbers(2), '<c r="A1" s="1"/>'.repeat(20)], [2, 0], false],
    [[numbers(2), '<c/>', numbers(1)], [2, 0, 0], true],
    [['<c/>'.repeat(41), numbers(1)], [0, 0], true],
  ])('spends the budget of cells on those that hold something: case %#', async (stored, counts, cut) => {
    const { sheets, truncated } = await readXlsxWorkbook(await openZip(workbookPackage(stored)), {
      maxCells: 2,
    })
    expect([sheets.map((sheet) => sheet.cells.length), truncated]).toEqual([counts, cut])
  })

  it('reads all of a year of bank statements, and says where a larger workbook was cut', async () => {
    const rows = (count: number) =>
      Array.from(
        { length: count },
        (_, row) => `<row r="${row + 1}">${'<c><v>1</v></c>'.repeat(9)}</row>`,
      ).join('')
    const year = await read(workbookPackage([rows(1_500)]), 'xlsx')
    expect(bodyOf(year).split('\n').at(-1)).toBe(`[S1!A1500:I1500] 1${'\t1'.repeat(8)}`)
    expect(year.partial).toBe(false)
    const cut = await read(workbookPackage([rows(6_000), numbers(1)]), 'xlsx')
    expect(cut.limitations?.slice(2)).toEqual([
      'Truncated: remaining cells unread after 50000 scanned cells.',
      'Unread sheets: "S2".',
    ])
    expect(cut.partial).toBe(true)
  })

  const document = (namespace: string) => `<document xmlns="${namespace}">${paragraph('a')}</document>`
  const STRICT = 'http://purl.oclc.org/ooxml'
  const backslashes = (bytes: Buffer) =>
    Buffer.from(bytes.toString('latin1').replaceAll('word/', 'word\\'), 'latin1')
  it.each([
    ['a template under a plain ending', officePackage('dotx', paragraph('a')), 1],
    ['macros under a plain ending', officePackage('docm', paragraph('a'), { 'word/vbaProject.bin': '' }), 2],
    [
      'the strict form of the format',
      word({
        '_rels/.rels': relationships(
          `<Relationship Type="${STRICT}/officeDocument/relationships/officeDocument" Target="word/document.xml"/>`,
        ),
        'word/document.xml': document(`${STRICT}/wordprocessingml/main`),
      }),
      1,
    ],
    [
      'a main part of another name',
      word({
        ...mainAt('Target="/word/document2.xml"'),
        '[Content_Types].xml': BY_EXTENSION,
        'word/document2.xml': document(`${SCHEMAS}/wordprocessingml/2006/main`),
      }),
      1,
    ],
    ['backslashes in names', backslashes(word()), 1],
    ['pictures that unpack to a lot', word({ 'word/media/a.bmp': Buffer.alloc(70_000_000) }), 1],
    [
      'more than a thousand parts',
      word(
        Object.fromEntries(Array.from({ length: 1_500 }, (_, at) => [`${at}.${at % 2 ? 'png' : 'xml'}`, ''])),
      ),
      1,
    ],
  ])('is read from a file with %s', async (_, bytes, notes) => {
    const reading = await read(bytes, 'docx')
    expect([bodyOf(reading), reading.limitations?.length]).toEqual(['a', notes])
  })

  it('is read though the names of parts differ in letter case from what refers to them', async () => {
    const strings = (text: string) => `<si><t>${text}</t></si>`
    const sheet = '<c r="A1" t="s"><v>0</v></c>'
    const parts = { 'xl/SharedStrings.xml': strings('Item') }
    for (const [added, text] of [
      [mainAt('Target="XL/Workbook.xml"'), 'Item'],
      [{ 'xl/sharedStrings.xml': strings('exact') }, 'exact'],
    ] as const) {
      const bytes = workbookPackage([sheet], { ...parts, ...added })
      expect(await linesOf(bytes, 'xlsx')).toEqual(['[sheet] S1', `[S1!A1] ${text}`])
    }
    const slides = officePackage('pptx', '', { 'ppt/slides/Slide1.xml': paragraph('a') })
    expect(await linesOf(slides, 'pptx')).toEqual(['[slide 1]', 'a'])
  })

  it('numbers slides by their place, blank ones too, and stops after the hundredth', async () => {
    const slides = Array.from({ length: 120 }, (_, index) => (120 - index) * 2)
    const parts = slides.map((file) => [
      `ppt/slides/slide${file}.xml`,
      paragraph(file === 4 ? '' : `file ${file}`),
    ])
    const reading = await read(officePackage('pptx', '', Object.fromEntries(parts)), 'pptx')
    expect(bodyOf(reading)).toMatch(/^\[slide 1\]\nfile 2\n\[slide 3\]\nfile 6\n.*\[slide 100\]\nfile 200$/s)
    expect([reading.limitations?.[1], reading.partial]).toEqual(['Truncated: slides 101-120 unread.', true])
  })

  it('shows the bullets of slides that carry an answer', async () => {
    const item = (bullet: string, text: string, font = 'Arial') =>
      `<a:p><a:pPr><a:buFont typeface="${font}"/><a:buChar char="${bullet}"/></a:pPr>${text && run(text)}</a:p>`
    const slides = {
      'ppt/slides/slide1.xml': [
        ...[item('ü', 'Breakfast', 'Wingdings'), item('✗', 'Parking'), item('✓', '')],
        ...[item('•', 'Beach'), item('–', 'Bar'), paragraph('Call us')],
      ].join(''),
      'ppt/slides/slide2.xml': item('–', 'loud') + item('&#x2B;', 'cheap'),
    }
    expect(await linesOf(officePackage('pptx', '', slides), 'pptx')).toEqual([
      ...['[slide 1]', '✓ Breakfast', '✗ Parking', 'Beach', 'Bar', 'Call us'],
      ...['[slide 2]', '– loud', '+ cheap'],
    ])
  })

  it('marks hidden slides, and the rows that a filter hides', async () => {
    const slide = (show: string, text: string) => `<p:sld xmlns:p="x" ${show}>${paragraph(text)}</p:sld>`
    const slides = {
      'ppt/slides/slide1.xml': slide('show="1"', 'new'),
      'ppt/slides/slide2.xml': slide('show="0"', 'old'),
    }
    expect(await linesOf(officePackage('pptx', '', slides), 'pptx')).toEqual([
      ...['[slide 1]', 'new', '[slide 2, hidden]', 'old'],
    ])
    const row = (at: number, look = '') =>
      `<row r="${at}" ${look}><c r="A${at}"><v>${at}00</v></c><c r="B${at}"><v>5</v></c></row>`
    const rows = row(1) + row(2, 'hidden="1"') + row(3, 'hidden="0"')
    expect(await linesOf(workbookPackage([rows]), 'xlsx')).toEqual([
      ...['[sheet] S1', '[S1!A1] 100', '[S1!B1] 5', '[S1!A2, hidden] 200', '[S1!B2, hidden] 5'],
      ...['[S1!A3] 300', '[S1!B3] 5'],
    ])
    const large = await linesOf(workbookPackage([rows, numbers(5_000)]), 'xlsx')
    expect(large.slice(1, 4)).toEqual(['[S1!A1:B1] 100\t5', '[S1!A2:B2, hidden] 200\t5', '[S1!A3:B3] 300\t5'])
  })

  it('marks the cells of hidden sheets', async () => {
    const listed = ['visible', 'hidden', 'veryHidden'].map(
      (state, at) => `<sheet name="${state}" sheetId="${at + 1}" state="${state}"/>`,
    )
    const stored = [1, 2, 3].map((id) => [`xl/worksheets/sheet${id}.xml`, '<c r="A1"><v>5</v></c>'])
    expect(await linesOf(officePackage('xlsx', listed.join(''), Object.fromEntries(stored)), 'xlsx')).toEqual(
      [
        ...['[sheet] visible', '[visible!A1] 5', '[sheet] hidden', '[hidden!A1, hidden] 5'],
        ...['[sheet] veryHidden', '[veryHidden!A1, hidden] 5'],
      ],
    )
  })

  it('marks the cells of hidden columns, in a large workbook behind the others of their row', async () => {
    const columns = '<cols><col min="1" max="1"/><col min="2" max="3" hidden="1"/></cols>'
    const cells = ['A', 'B', 'C', 'D'].map((column) => `<c r="${column}1"><v>5</v></c>`)
    const sheet = `${columns}<sheetData><row r="1">${cells.join('')}</row></sheetData>`
    expect(await linesOf(workbookPackage([sheet]), 'xlsx')).toEqual([
      ...['[sheet] S1', '[S1!A1] 5', '[S1!B1, hidden] 5', '[S1!C1, hidden] 5', '[S1!D1] 5'],
    ])
    const large = await linesOf(workbookPackage([sheet, numbers(5_000)]), 'xlsx')
    expect(large.slice(1, 3)).toEqual(['[S1!A1:D1] 5\t\t\t5', '[S1!A1:C1, hidden] \t5\t5'])
  })

  const largeParts = Object.fromEntries(
    Array.from({ length: 5 }, (_, index) => [`${index}.xml`, Buffer.alloc(14_000_000, ' ')]),
  )
  const longString = { 'xl/sharedStrings.xml': `<si><t>${'x'.repeat(1_000_000)}</t></si>` }
  const struckCells = { 'xl/styles.xml': '<fonts><font><strike/></font></fonts><cellXfs><xf/></cellXfs>' }
  it.each([
    ['a password', Buffer.concat([CFB, Buffer.from('EncryptedPackage', 'utf16le')]), 'docx', 'encrypted'],
    ['an encrypted member', zipOf([{ name: 'a', flags: 1 }]), 'docx', 'encrypted'],
    ['hidden macros', word({ 'word/VBAproject.bin': '' }), 'docx', 'EXTRACTION_FAILED'],
    ['another family', word(), 'pptx', 'EXTRACTION_FAILED'],
    ['an absolute name', word({ '/a.xml': '' }), 'docx', 'EXTRACTION_FAILED'],
    ['an entity in any part', word({ 'x.RELS': '<!ENTITY a "b">' }), 'docx', 'EXTRACTION_FAILED'],
    ['a control character in any part', word({ 'x.xml': '\x01' }), 'docx', 'EXTRACTION_FAILED'],
    ['too much to read', word(largeParts), 'docx', 'EXTRACTION_LIMIT'],
    [
      'one long string in every cell',
      workbookPackage(['<c r="A1" t="s"><v>0</v></c>'.repeat(5_000)], longString),
      'xlsx',
      'EXTRACTION_LIMIT',
    ],
    [
      'one long struck string in every cell',
      workbookPackage(['<c r="A1" t="s"><v>0</v></c>'.repeat(5_000)], { ...longString, ...struckCells }),
      'xlsx',
      'EXTRACTION_LIMIT',
    ],
    ['empty paragraphs', officePackage('docx', paragraph(' ')), 'docx', 'NO_TEXT'],
    ['sheets without values', workbookPackage(['<c r="A1"/>']), 'xlsx', 'NO_TEXT'],
  ])('is not given for %s', async (_, bytes, format, word) => {
    await expect(read(bytes, format)).rejects.toThrow(word)
  })

  it('is given up when the time runs out on the way', async () => {
    const bytes = officePackage('docx', '<p/>'.repeat(3_000_000))
    await expect(officeText(bytes, 'docx', Date.now() + 200)).rejects.toThrow('ATTACHMENT_EXTRACTION_TIMEOUT')
  })
})

describe('the pre-check of a package', () => {
  it.each([
    [undefined, word(mainAt('Target="/word/./document.xml"'))],
    [undefined, word({ '[Content_Types].xml': BY_EXTENSION })],
    ['empty', Buffer.alloc(0)],
    ['not_zip', Buffer.from('PK\x03')],
    ['zip_invalid', Buffer.from('PK\x03\x04......')],
    ['zip_invalid', word({ '[Content_Types].xml': ' '.repeat(1_048_577) })],
    ['unsafe_entry', word({ '../x': '' })],
    ['missing_content_types', zipOf({ a: '' })],
    ['xml_invalid', word({ '[Content_Types].xml': '<Types/>' })],
    ['xml_invalid', word({ '_rels/.rels': '<!DOCTYPE a>' })],
    ['missing_main_part', word({ '_rels/.rels': relationships('') })],
    ['missing_main_part', word(mainAt('Target="../word/document.xml"'))],
    ['external_main_part', word(mainAt('Target="word/document.xml" TargetMode="External"'))],
    ['macro_enabled', officePackage('docm', '')],
    ['content_type_mismatch', officePackage('dotx', '')],
    ['wrong_root', word({ 'word/document.xml': '<document xmlns="other"/>' })],
  ])('gives the verdict %s: case %#', async (code, bytes) => {
    const { ok, reasons } = await precheckOfficeBuffer(bytes, 'docx')
    expect([ok, reasons[0]?.code]).toEqual([code === undefined, code])
  })

  it('reports what it found before it failed', async () => {
    const bytes = officePackage('xlsx', '', {
      'xl/worksheets/sheets/sheet1.xml': '',
      'xl/vbaProject.bin': '',
    })
    expect(await precheckOfficeBuffer(bytes, 'xlsx')).toMatchObject({
      reasons: [{ code: 'no_worksheets', detail: 'xlsx has no worksheet parts' }],
      flags: ['vba_project'],
      zipEntries: 4,
      mainPart: 'xl/workbook.xml',
      worksheetParts: 0,
    })
  })
})
