/**
 * Ordinary pages, each with lines that must be read: whoever changes a rule of reading runs it. A page is made by a few
 * lines of code, or is a file of up to 32 kB.
 */
import { expect, test } from 'vitest'
import {
  CHINESE_TABLE,
  CV,
  PAPER,
  PAYSLIP,
  SHEET,
  TAX_FORM,
  TICKS,
} from '../../../../test/support/materials/ordinary-pdfs'
import { sampleBytes } from '../../../../test/support/materials/sample-files'
import { farDeadline } from '../../../../test/support/patience'
import { chatReaderTools } from '../tools'
import { extractChatBinary } from './dispatch'

// A Mac reads pages with its own programs, and our rules are in the portable reader, which runs there too.
const tools = chatReaderTools(undefined, undefined, { platform: 'linux' })

// A line with only "…" parts the expected lines into blocks. Within a block the lines must follow
// one another directly, which is what proves that columns were not mixed and rows not torn: in the
// CV, the four contact lines must stand together without a word from the column beside them.
// Whatever is read between blocks, before the first or after the last is left open.
test.each<[page: string, format: string, bytes: Buffer, lines: string]>([
  [
    'a CV in two columns',
    'pdf',
    CV,
    `Contact
12 Quay Lane
Eastport
mira@example.org
…
Eastport Harbour
Leads a team of nine pilots, and answers for the night
shifts in winter. Set up the new booking system, which
cut waiting times by a third.`,
  ],
  [
    'a payslip that was printed into a form',
    'pdf',
    PAYSLIP,
    `Name Mira Holt Month 05/2026
…
Tax class 1 Hours 160.00
Code Description Hours Amount
100 Basic pay 160.00 3120.00
…
900 Income tax -512.33
…
Paid to your account 2535.68`,
  ],
  [
    'a tax form with long labels',
    'pdf',
    TAX_FORM,
    `Wages before tax, with benefits 48,230.16
Income tax withheld 7,412.00
Health insurance, paid by the employer 3,954.87 EUR`,
  ],
  [
    'a sheet with a wrapped cell',
    'pdf',
    SHEET,
    `Task Owner Cost
Paint the hulls of both ferries
before the summer Lena 4,200
Order rope Piet 310`,
  ],
  [
    'a paper with a table in one of its columns',
    'pdf',
    PAPER,
    `that the ladder beside the weir has
helped them, but have no proof. The
reeds grew on both banks as before.
Fish 2005 2020
Eel 96 143`,
  ],
  [
    'a form with ticks',
    'pdf',
    TICKS,
    `☒ The tenant pays ☐ water and ☒ power
☑ furnished ☐ empty`,
  ],
  [
    'a Chinese table',
    'pdf',
    CHINESE_TABLE,
    '日期 五月 六月\n房租 950.00 950.00\n水费 31.20 29.80\n电费 56.00 48.50',
  ],
  [
    "a bank's app",
    'png',
    sampleBytes('bank-app.png'),
    `4.218,07 €
Girokonto
…
Stadtwerke Wasser -61,25 €
…
Buchhandlung Ecke -12,90 €
Miete -980,00 €`,
  ],
  [
    'a large balance on a coloured bar',
    'png',
    sampleBytes('balance.png'),
    `Total balance
$16,867.62
Account ending 4471
Corner Bakery -$447.49`,
  ],
  [
    'amounts in green and orange beside black ones',
    'png',
    sampleBytes('amounts.png'),
    `Salary Hartwell +2,861.70 €
…
Refund shoes +64.90 €
Card, pending -318.20 €`,
  ],
  [
    'a note whose "I" looks like a stroke',
    'png',
    sampleBytes('savings-app.png'),
    `Note: from July on I shall save fifty more,
and in August I want to pay for the roof.`,
  ],
  [
    'a dark chat',
    'png',
    sampleBytes('dark-chat.png'),
    `Hi, are we still meeting tomorrow?
14:20
Yes, at half past six in front of the
station 14:23
…
The deposit of 750 is paid 14:32
Perfect, see you then 14:35
Take the umbrella, it will rain 14:38`,
  ],
  [
    'a timetable',
    'png',
    sampleBytes('timetable.png'),
    `Monday Tuesday Wednesday Thursday Friday
…
08:00 Maths 101 Art 122 Music 113 125
08:50 History English Geography Art 122 English
…
12:40 Biology English 104 History
116 110`,
  ],
  [
    'a grainy invoice',
    'jpg',
    sampleBytes('grainy-invoice.jpg'),
    `Brass hinge 12 3.75 45.00
Wood oil, 1 litre 1 18.20 18.20
Delivery 1 24.00 24.00
Net 398.50
VAT 19 % 75.72
Total due 474.22`,
  ],
])('%s is read as it stands', async (_, format, bytes, lines) => {
  // The name is made up from the format, since the bytes come without one; the page goes through
  // the same entry for PDFs and images.
  const { text } = await extractChatBinary(bytes, `page.${format}`, farDeadline(), undefined, tools)
  // Widths of gaps do not count, only words and line breaks: "  Eel   96  143" becomes "Eel 96
  // 143". A blank at the end of a line is not removed, only shortened to one. The added line
  // breaks let the first and last lines match like those between.
  const read = `\n${text.replace(/^ +/gm, '').replace(/ +/g, ' ')}\n`
  // The line breaks around a block make it match whole lines only: "Net 398.50" is not found in
  // "Net 398.50 EUR". Each block is looked for in the whole text, so their order among themselves
  // is not checked.
  const missing = lines.split('\n…\n').filter((part) => !read.includes(`\n${part}\n`))
  // Comparing the list of missing blocks, not a yes or no, names them on failure, and the message
  // shows all that was read.
  expect(missing, text).toEqual([])
})
