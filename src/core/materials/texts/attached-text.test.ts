/** With the real guess, which the reader child makes. */
import iconv from 'iconv-lite'
import { expect, test } from 'vitest'
import { chatReaderTools } from '../tools'
import { attachedText } from './attached-text'

const { guessEncoding } = chatReaderTools()
const read = (bytes: Buffer) => attachedText(bytes, guessEncoding)

const CHINESE = '品名,数量,单价\r\n扳手,3,25.00\r\n备注：“三天内交货”'
const GERMAN = 'Name;Ort;Betrag\r\nMüller;Köln;250 €\r\nJäger;Düsseldorf;1200 €'
const LONG_HEAD = 'id,name\r\n'.repeat(200_000)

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
])(
  '%s from a program that writes its own encoding is read, and the guess is named',
  async (_, text, charset, name) => {
    expect(await read(iconv.encode(text, charset))).toEqual({
      text,
      notes: [`The file does not say how its text is encoded; it was read as ${name}.`],
    })
  },
)

test.each([
  ['UTF-16 with its mark', iconv.encode(CHINESE, 'utf-16le', { addBOM: true })],
  ['UTF-16 without it', iconv.encode(CHINESE, 'utf-16le')],
  ['UTF-16 in the other order', iconv.encode(CHINESE, 'utf-16be')],
  ['UTF-8 with its mark', Buffer.from(`\ufeff${CHINESE}`)],
])('%s needs no guess', async (_, bytes) => {
  expect(await read(bytes)).toEqual({ text: CHINESE, notes: [] })
})

test('markup is read in the encoding that it names', async () => {
  const page = '<meta charset="gb2312"><p>Müller</p>'
  expect(await read(iconv.encode(`${page}扳手`, 'gb18030'))).toMatchObject({ notes: [] })
  const xml = '<?xml version="1.0" encoding="windows-1250"?><a>Łódź</a>'
  expect(await read(iconv.encode(xml, 'windows-1250'))).toEqual({ text: xml, notes: [] })
})

test('a damaged character costs only itself, and what terminals and printers take is left out', async () => {
  const log = Buffer.concat([Buffer.from('\x1b[31m错误\x1b[0m 三次\f\n下一行'), Buffer.of(0xe5, 0xad, 0x0a)])
  expect(await read(log)).toEqual({
    text: '错误 三次\n下一行\ufffd\n',
    notes: ['1 damaged character(s) stand as "\ufffd".'],
  })
})

test.each([
  ['a program', Buffer.from('7f454c4602010100000000000000000003003e0001000000', 'hex')],
  ['control characters', Buffer.from('a\x01b')],
  ['packed data', Buffer.from('789c4bcb2fca4e2d5248cb2f4a4e5548cacfcb0400377f0691', 'hex')],
])('%s is no text', async (_, bytes) => expect(await read(bytes)).toBeNull())
