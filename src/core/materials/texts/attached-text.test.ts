/** With the real guess, which the reader child makes. */
import iconv from 'iconv-lite'
import { expect, test } from 'vitest'
import { chatReaderTools } from '../tools'
import { attachedText } from './attached-text'

const { guessEncoding } = chatReaderTools()
/**
 * One call runs the search for the encoding, the decoding and the removal of controls. It resolves
 * to null for what is no text.
 */
const read = (bytes: Buffer) => attachedText(bytes, guessEncoding)

/**
 * The UTF-16 cases need the commas, digits and line feeds: 12 of the 32 characters count as plain
 * in `utf16Order`, and their zero bytes tell the order.
 */
const CHINESE = '品名,数量,单价\r\n扳手,3,25.00\r\n备注：“三天内交货”'
const GERMAN = 'Name;Ort;Betrag\r\nMüller;Köln;250 €\r\nJäger;Düsseldorf;1200 €'
/**
 * At 9 bytes a line this is 1,800,000 bytes of plain ASCII, more than one step of 1,048,576. The
 * search must pass a whole stretch without a find before it meets the Chinese behind it.
 */
const LONG_HEAD = 'id,name\r\n'.repeat(200_000)
// The sample takes 60 bytes of each row at a time. The last of them is the first byte of 能, whose second is one of ASCII.
const JAPANESE_ROW = `工具箱の説明は次の頁にあり、部品の数は全部でおよそ二百と7機能,${'x'.repeat(80)}\r\n`
/**
 * In Shift_JIS a row has 59 bytes before 能, so a 60-byte window from the row's start ends between
 * its two bytes. The next window is plain ASCII and stops the search. The one byte that is then
 * added completes 能; without it, row after row of the sample would end in a broken character.
 */
const JAPANESE_TABLE = `説明,番号,品名,備考,住所,金額\r\n${JAPANESE_ROW.repeat(400)}`
// The sample ends within a character.
const FEES = `電1\r\n${'管理費,1200\r\n電費,860\r\n餐費,300\r\n'.repeat(4_000)}`
/**
 * Half-width letters are single bytes above 0x7f in Shift_JIS, so two of them in a row can pass
 * for one character of a double-byte encoding.
 */
const BANK = '日付,摘要,金額\r\n3/1,ﾃﾞﾝｷﾀﾞｲ,3200\r\n3/2,ﾔﾏﾀﾞ ﾊﾅｺ,900'
/**
 * In CP850 the lines of the tree are the bytes 0xB3, 0xC0, 0xC3 and 0xC4, which Windows-1252 would
 * read as ³, À, Ã and Ä.
 */
const FOLDERS = 'C:.\r\n├───Büro\r\n│   └───alt\r\n└───Verträge\r\n'

// A row holds its title, the text, the name that iconv-lite encodes it by and the name that the
// note must show; these differ for cp866 and macintosh. None of the texts may pass as UTF-8, or no
// guess is made: the ü of "Müller;250" becomes one damaged character and no sound one, and 0 > 5 *
// 1 fails. The two lines that the sample cuts both give 32,822 bytes: with 11 bytes a repeat that
// ends after 扳, with 13 it ends inside 手.
test.each([
  ['Chinese', CHINESE, 'gb18030', 'GB18030'],
  ['one Chinese word', '价格;250', 'gb18030', 'GB18030'],
  [
    'Chinese in a long line of markup',
    `${'<i></i>'.repeat(9_000)}价格${'<i></i>'.repeat(9_000)}`,
    'gb18030',
    'GB18030',
  ],
  ['Chinese far down', `${LONG_HEAD}1,扳手和螺丝刀`, 'gb18030', 'GB18030'],
  ['German', GERMAN, 'windows-1252', 'Windows-1252'],
  ['one German name, whose bytes are valid GBK', 'Müller;250', 'windows-1252', 'Windows-1252'],
  ['a price in pounds', 'Café £7,351', 'windows-1252', 'Windows-1252'],
  ['prices in pounds and yen', 'Müller;£ 7,351;¥900', 'windows-1252', 'Windows-1252'],
  ['Italian', 'Città;Quantità\r\nForlì;250', 'windows-1252', 'Windows-1252'],
  ['traditional Chinese', '品名,數量,單價\r\n扳手,3,25.00\r\n備註：三天內交貨', 'big5', 'BIG5'],
  ['Russian', 'Товар;Цена\r\nГаечный ключ;250', 'windows-1251', 'Windows-1251'],
  ['Russian from Unix', 'Товар;Цена\r\nГаечный ключ;250', 'koi8-r', 'KOI8-R'],
  ['Polish', 'Nazwa;Cena\r\nŚruba «długa»;250\r\nŻarówka;12', 'windows-1250', 'Windows-1250'],
  ['Polish from Unix', 'Nazwa;Cena\r\nŚruba długa;250\r\nKsiążka;12', 'iso-8859-2', 'ISO-8859-2'],
  ['Greek', 'Προϊόν;Τιμή\r\nΓαλλικό κλειδί;250', 'windows-1253', 'Windows-1253'],
  ['Hebrew', 'מוצר;מחיר\r\nמפתח ברגים;250', 'windows-1255', 'Windows-1255'],
  ['Arabic', 'المنتج;السعر\r\nمفتاح ربط;250', 'windows-1256', 'Windows-1256'],
  ['Thai', 'สินค้า;ราคา\r\nประแจเลื่อน;250', 'windows-874', 'Windows-874'],
  ['Japanese from Unix', '品名、数量、単価\r\nモンキーレンチ、3、25.00', 'euc-jp', 'EUC-JP'],
  ['Japanese in a long table', JAPANESE_TABLE, 'shift_jis', 'SHIFT_JIS'],
  ['Chinese in a line that the sample cuts', '7价格表扳手'.repeat(4_000), 'gb18030', 'GB18030'],
  ['Chinese in a line that the sample cuts elsewhere', '7价格表扳手钳'.repeat(4_000), 'gb18030', 'GB18030'],
  [
    'a few Chinese words again and again',
    'id,sex\r\n1,男\r\n2,女\r\n3,女\r\n'.repeat(50),
    'gb18030',
    'GB18030',
  ],
  ['Japanese in half-width letters', BANK, 'shift_jis', 'SHIFT_JIS'],
  ['Japanese in nothing but these', 'ﾀﾅｶ ﾀﾛｳ\r\nﾜﾀﾅﾍﾞ ｼﾞﾛｳ', 'shift_jis', 'SHIFT_JIS'],
  ['Chinese whose bytes are such letters', '1,无,57', 'gb18030', 'GB18030'],
  ['Chinese between Latin letters', 'V领T恤,59.00,2', 'gb18030', 'GB18030'],
  ['German from DOS', 'Artikel;Preis\r\nTür weiß;199,00\r\nSchlüssel;5,50', 'cp850', 'CP850'],
  ['one German word from DOS', 'Kündigung', 'cp850', 'CP850'],
  ['German streets from DOS', 'Ort;Anschrift\r\nBonn;Hauptstraße 3\r\nEssen;Am Markt 1', 'cp850', 'CP850'],
  ['Italian from DOS', 'Città;Quantità\r\nLunedì;250', 'cp850', 'CP850'],
  ['English prices from DOS', 'Tea,£2.50\r\nCake,£4.00', 'cp850', 'CP850'],
  ['folders from a command prompt', FOLDERS, 'cp850', 'CP850'],
  ['Polish from DOS', 'Nazwa;Ilość\r\nŻarówka;5\r\nGwóźdź;100', 'cp852', 'CP852'],
  ['Russian from DOS', 'Товар;Цена\r\nГаечный ключ;250', 'cp866', 'IBM866'],
  ['German in capitals', 'MÜLLER;KÖLN;TÜREN\r\nJÄGER;LÜBECK;SÄGEN', 'windows-1252', 'Windows-1252'],
  [
    'Swedish in capitals',
    'VARA;PRIS;ANTAL;ANMÄRKNING\r\nSTÖVLAR;2550,48;336;FÖRE JUL',
    'windows-1252',
    'Windows-1252',
  ],
  ['one Russian word in capitals', 'ДОМ;5', 'windows-1251', 'Windows-1251'],
  ['Russian in capitals', 'КУЗНЕЦОВ,5467', 'windows-1251', 'Windows-1251'],
  ['Greek in capitals', 'ΠΑΠΑΔΟΠΟΥΛΟΣ,120\r\nΑΘΗΝΑ,80', 'windows-1253', 'Windows-1253'],
  ['Polish in capitals', 'MĄKA,4\r\nMASŁO,9', 'windows-1250', 'Windows-1250'],
  ['Czech in capitals', 'ŘECKO,3\r\nINDIE,5\r\nŠVÝCARSKÝ FRANK,7', 'windows-1250', 'Windows-1250'],
  ['Turkish in capitals', 'ALIŞVERİŞ,450\r\nSAĞLIK SİGORTASI,80', 'windows-1254', 'Windows-1254'],
  ['French in capitals', 'LOYER,700\r\nFORÊT,5\r\nCHAUFFAGE,80\r\nHÉLÈNE,9', 'windows-1252', 'Windows-1252'],
  ['Spanish in capitals', 'ESPAÑOL,3\r\nALEMÁN,5\r\nVIETNAMITA,9', 'windows-1252', 'Windows-1252'],
  ['a Hebrew name', 'שחר נועם, 26589', 'windows-1255', 'Windows-1255'],
  ['two Japanese words', '水道代\n大阪\n', 'shift_jis', 'SHIFT_JIS'],
  ['Polish beside words in capitals', 'Forint węgierski;HUF\r\nMeksyk;USD', 'windows-1250', 'Windows-1250'],
  ['Chinese fees from Taiwan', '管理費,1200\r\n電費,860\r\n餐費,300', 'big5', 'BIG5'],
  ['Chinese fees in a long table', FEES, 'big5', 'BIG5'],
  ['Spanish from an older Mac', 'Núñez, Málaga', 'macintosh', 'Mac Roman'],
  ['quotes and dashes', '”Hej”, sa hon – och gick…', 'windows-1252', 'Windows-1252'],
  ['an accent for an apostrophe', 'I don´t know if it´s paid', 'windows-1252', 'Windows-1252'],
  ['signs within words', 'Facture n°A5, Intel®Core, 0,24 W/m²K', 'windows-1252', 'Windows-1252'],
  ['a pound sign behind its name', 'Tea,GBP£2.50\r\nCake,GBP£4.00', 'windows-1252', 'Windows-1252'],
  ['units', 'C1,10µF\r\nC2,47µF\r\n'.repeat(20), 'windows-1252', 'Windows-1252'],
  ['a letter before a figure', 'Menú 1;12,50\r\nMenú 2;15,00', 'windows-1252', 'Windows-1252'],
  ['dots at the end', 'Open…;Save as…;Print…;', 'windows-1252', 'Windows-1252'],
  ['signs beside figures', 'Gum 5¢\r\nDose 5µg\r\nPlate 3 × 4 cm', 'windows-1252', 'Windows-1252'],
])(
  '%s from a program that writes its own encoding is read, and the guess is named',
  async (_, text, charset, name) => {
    // The exact comparison also rules out a second note, so no character may be damaged anywhere
    // in the text, not just in the sample that was guessed from.
    expect(await read(iconv.encode(text, charset))).toEqual({
      text,
      notes: [`The file does not say how its text is encoded; it was read as ${name}.`],
    })
  },
)

// A mark settles the encoding at once and is dropped from the text. Without one, the zero bytes
// lead to `utf16Order`, which counts 12 plain characters for one order and 0 for the other.
test.each([
  ['UTF-16 with its mark', iconv.encode(CHINESE, 'utf-16le', { addBOM: true })],
  ['UTF-16 without it', iconv.encode(CHINESE, 'utf-16le')],
  ['UTF-16 in the other order', iconv.encode(CHINESE, 'utf-16be')],
  ['UTF-8 with its mark', Buffer.from(`\ufeff${CHINESE}`)],
])('%s needs no guess', async (_, bytes) => {
  expect(await read(bytes)).toEqual({ text: CHINESE, notes: [] })
})

// A declaration counts because the text starts with "<", and it must also fit: the sample has to
// decode with more than five sound characters for each damaged one. It is then no guess, so there
// is no note.
test('markup is read in the encoding that it names', async () => {
  const page = '<meta charset="gb2312"><p>Müller</p>'
  expect(await read(iconv.encode(`${page}扳手`, 'gb18030'))).toMatchObject({ notes: [] })
  // `XML_ENCODING` finds this name. The page above has no XML declaration, so its name comes from
  // `statedCharset`.
  const xml = '<?xml version="1.0" encoding="windows-1250"?><a>Łódź</a>'
  expect(await read(iconv.encode(xml, 'windows-1250'))).toEqual({ text: xml, notes: [] })
})

test('a damaged character costs only itself, and what terminals and printers take is left out', async () => {
  // The last three bytes are a character cut short and a line feed, so the whole is not valid
  // UTF-8. It is still read as such without a guess: seven sound characters stand against one
  // damaged, and 7 > 5 * 1.
  const log = Buffer.concat([Buffer.from('\x1b[31m错误\x1b[0m 三次\f\n下一行'), Buffer.of(0xe5, 0xad, 0x0a)])
  expect(await read(log)).toEqual({
    text: '错误 三次\n下一行\ufffd\n',
    notes: ['1 damaged character(s) stand as "\ufffd".'],
  })
})

test('a colour that ends with a control character, and letters that are printed twice, read as their words', async () => {
  // A letter goes when a backspace and the same letter follow, and so does a "_" before a single
  // backspace. Two backspaces in a row, or a different sign after one, mean progress: there just
  // the backspaces go, and "0%\b7%" keeps both figures.
  const log = '\x1b[32m✔ done\x1b[m\x0e\x0f\nN\bNA\bAM\bME\bE _\bf_\bi_\bl_\be ____\b\b##\n0%\b7%\n'
  expect(await read(Buffer.from(log))).toEqual({ text: '✔ done\nNAME file ____##\n0%7%\n', notes: [] })
})

test('a long log is not cut within a colour', async () => {
  // A line has 71 bytes, so a piece of 262,144 would end 12 bytes into one, between "[" and "1m",
  // and "1m" would stay in the text. `pieceEnd` goes back to the line feed at 262,132 instead.
  const line = `${'O\bO\x1b[1m'.repeat(10)}\n`
  const { text } = (await read(Buffer.from(line.repeat(9_000)))) ?? {}
  expect(text?.replaceAll(`${'O'.repeat(10)}\n`, '')).toBe('')
})

// These fail at different places. The two hex samples contain a zero byte and are refused by
// `utf16Order`; "a\x01b" is valid UTF-8 and is refused while decoding, by `BINARY`.
test.each([
  ['a program', Buffer.from('7f454c4602010100000000000000000003003e0001000000', 'hex')],
  ['control characters', Buffer.from('a\x01b')],
  ['packed data', Buffer.from('789c4bcb2fca4e2d5248cb2f4a4e5548cacfcb0400377f0691', 'hex')],
])('%s is no text', async (_, bytes) => expect(await read(bytes)).toBeNull())
