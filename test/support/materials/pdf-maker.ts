/** PDFs of any length, written by hand. */

type Drawn = {
  readonly text: string
  readonly at: readonly [left: number, bottom: number]
  readonly size?: number
  /** Runs upwards. */
  readonly onSide?: boolean
}

export type MadePage = {
  /** Lines of ASCII letters, digits and blanks. */
  readonly text?: string
  /** Letters in brackets, and between them how far the next ones are moved back, in thousandths of their size. */
  readonly moved?: string
  /** Each letter is drawn by itself, 0.6 of its size wide, and what is no ASCII in a font of signs. Points from the left and from below. */
  readonly letters?: readonly Drawn[]
  /** Set in a font that the file only names. */
  readonly chinese?: string
  /** Set by the numbers of the glyphs, in a font that does not say what they mean. */
  readonly glyphs?: string
  /** As `moved`, of the letters a, b and c. Each is a picture of dots, as in old papers. */
  readonly dotted?: string
  /** The share of the page's height that is painted black. */
  readonly ink?: number
  /** What is filled into the page's one form field. */
  readonly field?: string
  /**
   * Further fields, each beside a line of `text`. Without a page that has a `field`, they belong to no form, as merging
   * leaves them.
   */
  readonly fields?: readonly { readonly entries?: string; readonly shown: string }[]
  /** A picture over the whole page, with strokes like those of letters, or even. */
  readonly scan?: 'written' | 'even'
  /** In points; A4 when absent. */
  readonly size?: readonly [width: number, height: number]
}

const NAMES_OF_SIGNS = 4
const DOTS = 5
/** Boxes and ticks, Chinese, and the places that a font of symbols has for its own signs. */
const SIGNS = '3 beginbfrange <2600> <27ff> <2600> <4e00> <9fff> <4e00> <f000> <f0ff> <f000> endbfrange'
const FONTS = `<< /F1 << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>
  /F2 << /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UCS2-H /DescendantFonts [<<
    /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light
    /CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 4 >>
    /FontDescriptor << /Type /FontDescriptor /FontName /STSong-Light /Flags 6 >> >>] >>
  /F3 << /Type /Font /Subtype /Type0 /BaseFont /Subset /Encoding /Identity-H /DescendantFonts [<<
    /Type /Font /Subtype /CIDFontType2 /BaseFont /Subset
    /CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >>
    /FontDescriptor << /Type /FontDescriptor /FontName /Subset /Flags 4 >> >>] >>
  /F4 << /Type /Font /Subtype /Type1 /BaseFont /Courier >>
  /F5 << /Type /Font /Subtype /Type0 /BaseFont /ABCDEF+Wingdings /Encoding /Identity-H /ToUnicode ${NAMES_OF_SIGNS} 0 R
    /DescendantFonts [<< /Type /Font /Subtype /CIDFontType2 /BaseFont /ABCDEF+Wingdings /DW 600
    /CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >>
    /FontDescriptor << /Type /FontDescriptor /FontName /ABCDEF+Wingdings /Flags 4 /FontBBox [0 -1300 1000 2300] >> >>] >>
  /F6 << /Type /Font /Subtype /Type3 /FontBBox [0 -8 30 34] /FontMatrix [1 0 0 1 0 0] /FirstChar 97 /LastChar 99
    /Widths [25 25 25] /Encoding << /Differences [97 /a /b /c] >> /CharProcs << /a ${DOTS} 0 R /b ${DOTS} 0 R /c ${DOTS} 0 R >> >> >>`
const FORM = '/AcroForm << /Fields [] /DR << /Font 3 0 R >> >> '
const FIRST_PAGE_OBJECT = 6
const STROKES = `${'6db6db'.repeat(8)}\n`.repeat(2)
const PAPER = `${'f'.repeat(48)}\n`.repeat(2)
const PICTURES = Object.freeze({ written: pictureOf(STROKES + PAPER), even: pictureOf(PAPER + PAPER) })

export function pdfOf(pages: readonly MadePage[]): Buffer {
  const numberOf = (at: number) => FIRST_PAGE_OBJECT + 2 * at
  const kids = pages.map((_, at) => `${numberOf(at)} 0 R`).join(' ')
  const appearances: string[] = []
  const addAppearance = (shown: string) => {
    appearances.push(appearanceOf(shown))
    return numberOf(pages.length) + appearances.length - 1
  }
  const pagesAndContents = pages.flatMap((page, at) => pageObjects(page, numberOf(at) + 1, addAppearance))
  const objects = [
    `<< /Type /Catalog /Pages 2 0 R ${pages.some(({ field }) => field) ? FORM : ''}>>`,
    `<< /Type /Pages /Count ${pages.length} /Kids [${kids}] >>`,
    FONTS,
    streamOf(`1 begincodespacerange <0000> <ffff> endcodespacerange ${SIGNS}`),
    streamOf('25 0 0 0 25 25 d1 0 0 25 25 re f'),
    ...pagesAndContents,
    ...appearances,
  ]
  let file = '%PDF-1.4\n'
  let table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`
  for (const [at, object] of objects.entries()) {
    table += `${String(file.length).padStart(10, '0')} 00000 n \n`
    file += `${at + 1} 0 obj\n${object}\nendobj\n`
  }
  const trailer = `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`
  return Buffer.from(file + table + trailer)
}

function pageObjects(
  {
    text,
    moved,
    letters = [],
    chinese,
    glyphs,
    dotted,
    ink,
    field,
    fields = [],
    scan,
    size: [width, height] = [595, 842],
  }: MadePage,
  contents: number,
  addAppearance: (shown: string) => number,
) {
  const lines = text?.split('\n').map((line) => `(${line}) Tj T*`)
  const stream = [
    scan && `q ${width} 0 0 ${height} 0 0 cm ${PICTURES[scan]} Q`,
    ink && `0 0 ${width} ${height * ink} re f`,
    lines && `BT /F1 11 Tf 14 TL 50 ${height - 60} Td ${lines.join(' ')} ET`,
    moved && `BT /F1 11 Tf 50 ${height - 60} Td [${moved}] TJ ET`,
    ...letters.flatMap(drawn),
    chinese && `BT /F2 30 Tf 50 ${height - 200} Td <${hex(chinese)}> Tj ET`,
    dotted && `BT /F6 1 Tf 0.24 0 0 0.24 50 ${height - 60} Tm [${dotted}] TJ ET`,
    glyphs && `BT /F3 30 Tf 50 ${height - 300} Td <${hex(glyphs)}> Tj ET`,
  ]
    .filter(Boolean)
    .join('\n')
  const widgets = [
    field && `/FT /Tx /T (f${contents}) /V (${field}) /DA (/F1 20 Tf 0 g) /Rect [50 50 400 90]`,
    ...fields.map(({ entries = '', shown }, at) => {
      const bottom = height - 64 - 14 * at
      const appearance = `${addAppearance(shown)} 0 R`
      const normal = entries.includes('/AS') ? `<< /Yes ${appearance} >>` : appearance
      return `${entries} /Rect [200 ${bottom} 400 ${bottom + 14}] /AP << /N ${normal} >>`
    }),
  ].filter(Boolean)
  const annotations = widgets.map((entries) => `<< /Subtype /Widget ${entries} >>`).join(' ')
  return [
    `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${width} ${height}] /Resources << /Font 3 0 R >> /Contents ${contents} 0 R /Annots [${annotations}] >>`,
    streamOf(stream),
  ]
}

function appearanceOf(shown: string): string {
  const entries = '/Type /XObject /Subtype /Form /BBox [0 0 200 14] /Resources << /Font 3 0 R >>'
  return streamOf(`BT /F1 11 Tf 2 4 Td (${shown}) Tj ET`, entries)
}

function streamOf(content: string, entries = ''): string {
  return `<< ${entries} /Length ${content.length} >>\nstream\n${content}\nendstream`
}

function pictureOf(fourRows: string): string {
  return `BI /W 192 /H 240 /BPC 1 /CS /G /F /AHx ID ${fourRows.repeat(60)}>\nEI`
}

function hex(characters = ''): string {
  return Buffer.from(characters, 'utf16le').swap16().toString('hex')
}

function drawn({ text, at: [left, bottom], size = 10, onSide = false }: Drawn): string[] {
  return [...text].map((letter, index) => {
    const along = 0.6 * size * index
    const place = onSide ? `0 1 -1 0 ${left} ${bottom + along}` : `1 0 0 1 ${left + along} ${bottom}`
    const [font, shown] = letter > '~' ? ['F5', `<${hex(letter)}>`] : ['F4', `(${letter})`]
    return letter === ' ' ? '' : `BT /${font} ${size} Tf ${place} Tm ${shown} Tj ET`
  })
}
