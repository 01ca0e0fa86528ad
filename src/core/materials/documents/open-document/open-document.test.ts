/*
 * Feeds readOdf small packages built in memory, and one stored sample, and checks the text that
 * comes back. The helpers at the top nest like the XML they stand for: text goes into a cell,
 * cells into a row, rows into a sheet, and the sheet into a package. Many cases compare exact
 * lines, so labels, order and blanks count as much as the words. Refusals are recognised by a part
 * of their error code.
 */
import { describe, expect, it } from 'vitest'
import { odfPackage } from '../../../../../test/support/materials/packages'
import { SAMPLE_WORDS, sampleBytes } from '../../../../../test/support/materials/sample-files'
import { zipOf } from '../../../../../test/support/materials/zip'
import { farDeadline } from '../../../../../test/support/patience'
import { bodyOf } from '../../material-reading'
import { readOdf } from './open-document'

const read = (bytes: Buffer, format = 'ods') => readOdf(bytes, format, farDeadline())
const text = (inner: string) => `<text:p>${inner}</text:p>`
const cell = (inner: string, attributes = '') => `<table:table-cell ${attributes}>${inner}</table:table-cell>`
/**
 * The text says "as shown" so that a case passes only when its result comes from the stored
 * attribute. The value brings the end of the attribute's name with it: 'time-value="PT36H05M00S"'
 * becomes office:time-value.
 */
const stored = (type: string, value: string) =>
  cell(text('as shown'), `office:value-type="${type}" office:${value}`)
const row = (cells: string, repeat = 1) =>
  `<table:table-row table:number-rows-repeated="${repeat}">${cells}</table:table-row>`
/**
 * The initials must not show up in a result, the date is cut after ten characters, and the empty
 * text:s tag stands for the blank in "See May". The span checks that words inside a nested tag are
 * kept.
 */
const COMMENT = `<office:annotation><dc:creator>Eva</dc:creator><dc:date>2026-11-02T09:30:00</dc:date>
  <meta:creator-initials>E</meta:creator-initials>${text('Too <text:span>much?</text:span>')}${text('See<text:s/>May')}</office:annotation>`
const across = (repeat: number | string) => `table:number-columns-repeated="${repeat}"`
/**
 * Declares a template while read asks for "ods" by default, so these cases also rest on a template
 * passing for its document.
 */
const sheet = (rows: string, parts = {}) =>
  odfPackage('spreadsheet-template', `<table:table table:name="S">${rows}</table:table>`, parts)

describe('an OpenDocument spreadsheet', () => {
  it('is read as an office suite wrote it', async () => {
    const reading = await read(sampleBytes('lease.ods'))
    expect(reading.text).toContain(SAMPLE_WORDS.zh)
    expect(reading).toMatchObject({ tool: 'bundled-odf', partial: false })
  })

  // Each pair holds the rows and the lines expected under "[sheet] S". Repeated and covered cells
  // move the position on even when they give no line: 1,048,000 empty rows put "y" in row 1048001,
  // and 16,384 covered cells put "x" in column 16385, which is XFE. An infinite repeat moves on by
  // 2,147,483,648 columns, to FXSHRXY.
  it.each([
    [
      row(cell(text('x'), across(2)), 2) + row(cell(text('y'))),
      '[S!A1] x\n[S!B1] x\n[S!A2] x\n[S!B2] x\n[S!A3] y',
    ],
    [row(cell(''), 1_048_000) + row(cell(text('y'))), '[S!A1048001] y'],
    [
      row(
        cell(text('x'), 'table:number-columns-spanned="3" table:number-rows-spanned="2"') +
          `<table:covered-table-cell ${across(2)}/>${cell(text('y'), 'table:number-columns-spanned="1"')}`,
      ),
      '[S!A1:C2, merged] x\n[S!D1] y',
    ],
    [row(`<table:covered-table-cell ${across(16_384)}/>${cell(text('x'))}`), '[S!XFE1] x'],
    [row(cell('', across('Infinity')) + cell(text('x'))), '[S!FXSHRXY1] x'],
    [row(stored('float', 'value="18.899999999999999"')), '[S!A1] 18.9'],
    [row(stored('percentage', 'value="0.5"')), '[S!A1] 0.5 (50%)'],
    [row(stored('currency', 'value="250.50" office:currency="EUR"')), '[S!A1] 250.50 EUR'],
    [row(stored('time', 'time-value="PT36H05M00S"')), '[S!A1] 36:05:00'],
    [row(stored('time', 'time-value="PT07H05M00.5S"')), '[S!A1] 07:05:00.5'],
    [row(stored('boolean', 'boolean-value="true"')), '[S!A1] TRUE'],
    [
      row(
        cell(COMMENT + text('7351'), 'office:value-type="float" office:value="7351"') +
          cell(COMMENT, 'table:formula="of:=1"') +
          cell(COMMENT.replace('2026-11-02', '1899-12-30')),
      ),
      '[S!A1] 7351 [comment: Eva 2026-11-02 Too much? See May]\n' +
        '[S!B1] formula=of:=1; cached=UNCALCULATED [comment: Eva 2026-11-02 Too much? See May]\n' +
        '[S!C1] [comment: Eva Too much? See May]',
    ],
    [
      ['filter', 'collapse', 'visible']
        .map((how) => `<table:table-row table:visibility="${how}">${cell(text('x'))}</table:table-row>`)
        .join(''),
      '[S!A1, hidden] x\n[S!A2, hidden] x\n[S!A3] x',
    ],
    [
      `<table:table-column/><table:table-column table:visibility="collapse" ${across(2)}/>${row(cell(text('x'), across(4)))}`,
      '[S!A1] x\n[S!B1, hidden] x\n[S!C1, hidden] x\n[S!D1] x',
    ],
    [row(cell('', 'table:formula="of:=1"')), '[S!A1] formula=of:=1; cached=UNCALCULATED'],
    [row(cell(text('a<text:s text:c="3"/>b<text:tab/>') + text('c<text:line-break/>'))), '[S!A1] a   b\t\nc'],
    [
      `${row(cell(text('x')))}</table:table><table:table>${row(cell(text('y')))}`,
      '[S!A1] x\n[sheet] Sheet3\n[Sheet3!A1] y',
    ],
  ])('gives one line for each stored cell: case %#', async (rows, lines) => {
    expect(bodyOf(await read(sheet(rows)))).toBe(`[sheet] S\n${lines}`)
  })

  it('marks the cells of a hidden sheet', async () => {
    // The table names the style that hides it. The package is built without sheet(), whose table
    // has no style.
    const content = `<style:style style:name="ta2"><style:table-properties table:display="false"/></style:style>
      <table:table table:name="S" table:style-name="ta2">${row(cell(text('x')))}</table:table>`
    expect(bodyOf(await read(odfPackage('spreadsheet', content)))).toBe('[sheet] S\n[S!A1, hidden] x')
  })

  it('is cut at the 50,001st cell and no sooner', async () => {
    const full = row(cell(text('x'), across(16_384)), 50)
    expect((await read(sheet(full + row(cell(''))))).partial).toBe(false)
    // sheet() wraps its rows in one table, so this closes that table early and opens a second,
    // which the wrapper then closes.
    const next = '</table:table><table:table table:name="Next">'
    const cut = await read(sheet(full + row(cell(text('y'))) + next + row(cell(text('z')))))
    expect(bodyOf(cut).split('\n')).toHaveLength(51)
    expect([cut.partial, cut.sameNextTime, ...(cut.limitations?.slice(2) ?? [])]).toEqual([
      true,
      true,
      'Truncated: remaining cells unread after 50000 cells.',
      'Unread sheets: "Next".',
    ])
  })

  it('is known by its manifest when the member for its type is gone', async () => {
    const manifest = (kind: string) => `<manifest:file-entry manifest:full-path="/"
      manifest:media-type="application/vnd.oasis.opendocument.${kind}"/>`
    // No mimetype member is packed, which sends isOfFormat to the manifest. The table is never
    // closed, and its cell is expected all the same.
    const packed = (kind: string) =>
      zipOf({
        'META-INF/manifest.xml': manifest(kind),
        'content.xml': `<table:table>${row(cell(text('x')))}`,
      })
    expect(bodyOf(await read(packed('spreadsheet')))).toContain('A1] x')
    await expect(read(packed('text'))).rejects.toThrow('EXTRACTION_FAILED')
  })

  const one = row(cell(text('x')))
  it('is read whatever its pictures unpack to', async () => {
    // These bytes are more than the 32 MiB (33,554,432) allowed for one entry, which must not
    // matter for a member that is never unpacked.
    const bytes = sheet(one, { 'Pictures/a.bmp': Buffer.alloc(70_000_000) })
    expect(bodyOf(await read(bytes))).toContain('A1] x')
  })

  // The media type has 300 characters where 256 bytes are allowed. The long cell is stored once,
  // but written out for 1,000 columns it would come to 1,000,000,000 characters. Empty cells pass
  // the checks on the package and fail only in readOdf, for want of a body.
  it.each([
    ['a password', sheet(one, { 'META-INF/manifest.xml': '<manifest:encryption-data a="b">' }), 'encrypted'],
    ['another kind', odfPackage('presentation', one), 'EXTRACTION_FAILED'],
    ['a declaration', sheet(`<!DOCTYPE a>${one}`), 'EXTRACTION_FAILED'],
    ['a long media type', sheet(one, { mimetype: 'x'.repeat(300) }), 'EXTRACTION_LIMIT'],
    [
      'a long cell that repeats',
      sheet(row(cell(text('x'.repeat(1_000_000)), across(1_000)))),
      'EXTRACTION_LIMIT',
    ],
    ['empty cells', sheet(row(cell(''))), 'NO_TEXT'],
  ])('is not read with %s', async (_, bytes, word) => {
    await expect(read(bytes)).rejects.toThrow(word)
  })

  it('does not copy a long comment for each cell that repeats it', async () => {
    // The filling is 900,000 characters with single blanks only, which SPACING leaves as they are.
    // The 6,000 cells would need 5,400,000,000 characters if each had a copy.
    const long = COMMENT.replace('much', 'a b '.repeat(225_000))
    const bytes = sheet(row(cell(long + text('7'), across(1_000)), 6))
    const began = performance.now()
    await expect(read(bytes)).rejects.toThrow('NO_TEXT')
    expect(performance.now() - began).toBeLessThan(1_000)
  })

  it('is not read past its deadline', async () => {
    // The deadline is a moment in milliseconds, already reached when the reading begins.
    await expect(readOdf(sheet(one), 'ods', Date.now())).rejects.toThrow('ATTACHMENT_EXTRACTION_TIMEOUT')
  })
})

describe('an OpenDocument presentation', () => {
  it('shows the bullets that carry an answer, and no others', async () => {
    const bullets = Object.entries({ '\uf0fc': 'Wingdings', '✗': 'Arial', '•': 'Arial' })
    // The font stands in a child of the level, where ListNumbers picks it up. The style's name
    // joins font and bullet so that each list finds its own.
    const slide = bullets.map(([bullet, font]) => [
      `<text:list-style style:name="${font}${bullet}"><text:list-level-style-bullet text:level="1" text:bullet-char="${bullet}"><style:text-properties fo:font-family="${font}"/></text:list-level-style-bullet></text:list-style>`,
      `<text:list text:style-name="${font}${bullet}"><text:list-item>${text('a')}</text:list-item></text:list>`,
    ])
    // The styles go first, since ListNumbers must know a style before a list asks for its bullet.
    const content = `${slide.map(([style]) => style).join('')}<draw:page>${slide.map(([, list]) => list).join('')}</draw:page>`
    expect(bodyOf(await read(odfPackage('presentation', content), 'odp'))).toBe('[slide 1]\n✓ a\n✗ a\na')
  })

  it('gives a block for every slide, with its notes', async () => {
    const notes = `<presentation:notes>${text('say')}</presentation:notes>`
    // The notes stand between two paragraphs of the slide and still have to come last. Text before
    // the first page belongs to no slide and is dropped, while the empty page keeps its number.
    const content = `${text('outside')}<draw:page/><draw:page>${text(' a ')}${notes}<text:h>b</text:h></draw:page>`
    expect(bodyOf(await read(odfPackage('presentation', content), 'otp'))).toBe(
      '[slide 1]\n\n[slide 2]\na\nb\n[notes]\nsay',
    )
  })

  it('gives the comments of a slide', async () => {
    const onSlide = COMMENT.replaceAll('office:', 'officeooo:')
    const content = `<draw:page>${text('a')}${onSlide}${COMMENT}</draw:page>`
    const comment = '[comment: Eva 2026-11-02 Too much? See May]'
    expect(bodyOf(await read(odfPackage('presentation', content), 'odp'))).toBe(
      `[slide 1]\na\n${comment}\n${comment}`,
    )
  })

  it('marks hidden slides', async () => {
    const look = (name: string, how: string) =>
      `<style:style style:name="${name}"><style:drawing-page-properties presentation:visibility="${how}"/></style:style>`
    const page = (style: string) => `<draw:page draw:style-name="${style}">${text(style)}</draw:page>`
    const content = look('old', 'hidden') + look('new', 'visible') + page('old') + page('new')
    expect(bodyOf(await read(odfPackage('presentation', content), 'odp'))).toBe(
      '[slide 1, hidden]\nold\n\n[slide 2]\nnew',
    )
  })

  it('has no text when its slides have none', async () => {
    // The blank is trimmed away, so just the "[slide 1]" line is left, which does not count as
    // text.
    const blank = odfPackage('presentation', `<draw:page>${text(' ')}</draw:page>`)
    await expect(read(blank, 'odp')).rejects.toThrow('ATTACHMENT_NO_TEXT')
  })
})
