/** Ordinary pages, with their text in the order in which ordinary programs store it. */
import { type MadePage, pdfOf } from './pdf-maker'

type Drawn = NonNullable<MadePage['letters']>

/** One line below the other. An empty one leaves its place free. */
const column = (left: number, top: number, text: string): Drawn =>
  text
    .split('\n')
    .flatMap((line, at) => (line === '' ? [] : [{ text: line, at: [left, top - 16 * at] as const }]))

/** One row below the other, with a "|" between its cells. */
const rows = (lefts: readonly number[], top: number, text: string): Drawn =>
  text
    .split('\n')
    .flatMap((row, at) => row.split('|').flatMap((cell, of) => column(lefts[of] ?? 0, top - 16 * at, cell)))

/** A browser prints one column after the other. */
export const CV = pdfOf([
  {
    letters: [
      ...column(
        40,
        780,
        `Contact
12 Quay Lane
Eastport
mira@example.org

Languages
English
Danish
German, basic

Skills
Ship handling
Radar
Tide planning`,
      ),
      ...column(
        210,
        780,
        `Experience
2019 to today
Senior pilot
Eastport Harbour
Leads a team of nine pilots, and answers for the night
shifts in winter. Set up the new booking system, which
cut waiting times by a third.

2014 to 2019
Pilot
Northbank Terminals
Brought in tankers and car carriers of up to 290 metres
without a single claim.

Education
Master mariner, 2010`,
      ),
    ],
  },
])

/** A program for wages prints first the empty form, and then what belongs into it. */
export const PAYSLIP = pdfOf([
  {
    letters: [
      ...rows([40, 320], 780, 'Name|Month\nStaff number|Days paid\nTax class|Hours'),
      ...rows([40, 100, 320, 440], 716, 'Code|Description|Hours|Amount'),
      ...column(40, 620, 'Paid to your account'),
      ...rows([140, 440], 780, 'Mira Holt|05/2026\n004117|30\n1|160.00'),
      ...rows([40, 100, 320, 440], 700, '100|Basic pay|160.00|3120.00\n115|Night shifts|18.50|240.50'),
      ...rows([40, 100, 320, 440], 668, '900|Income tax||-512.33\n910|Pension||-312.49'),
      ...column(440, 620, '2535.68'),
    ],
  },
])

/** The labels are long, and the figures beside them printed a little lower. */
export const TAX_FORM = pdfOf([
  {
    letters: [
      ...column(
        40,
        780,
        'Wages before tax, with benefits\nIncome tax withheld\nHealth insurance, paid by the employer',
      ),
      ...column(40, 716, 'Issued by Quay Tools, Eastport'),
      ...column(440, 777, '48,230.16\n7,412.00\n3,954.87 EUR'),
    ],
  },
])

/** An office program stores the wrapped cells of a sheet last. */
export const SHEET = pdfOf([
  {
    letters: [
      ...rows([40, 280, 340], 780, 'Task|Owner|Cost'),
      ...rows([280, 340], 748, 'Lena|4,200'),
      ...rows([40, 280, 340], 732, 'Order rope|Piet|310'),
      ...column(40, 764, 'Paint the hulls of both ferries\nbefore the summer'),
    ],
  },
])

/**
 * The table in one column says nothing about the other, whose lines end at other heights. A browser may store a heading
 * last.
 */
export const PAPER = pdfOf([
  {
    letters: [
      ...column(
        40,
        780,
        `Eels came back in the third year
after the dam was built. We suspect
that the ladder beside the weir has
helped them, but have no proof. The
reeds grew on both banks as before.`,
      ),
      ...rows([320, 400, 460], 780, 'Fish|2005|2020\nEel|96|143\nPike|61|57\nTrout|12|19'),
      ...column(320, 708, 'Each figure is the mean of nine\ncounts by hand.'),
      ...column(320, 796, 'Our counts'),
    ],
  },
])

/** An office program stores the signs that a line's font lacks behind the line. Others have them in a font of symbols. */
export const TICKS = pdfOf([
  {
    moved: '-1000 (The tenant pays ) -1000 (water and ) -1000 (power)',
    letters: [...rows([50, 143, 205], 782, '☒|☐|☒'), ...column(50, 766, '\uf0fe furnished \uf0a8 empty')],
  },
])

/** Its font names the height of its highest sign, which reaches over two lines. */
export const CHINESE_TABLE = pdfOf([
  {
    letters: [
      ...column(40, 780, '日期\n房租\n水费\n电费'),
      ...column(140, 780, '五月\n950.00\n31.20\n56.00'),
      ...column(240, 780, '六月\n950.00\n29.80\n48.50'),
    ],
  },
])
