/** The photos of a question: however many and large they are, it is answered, and its record says who has seen them. */
import { randomBytes } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { pictureTokens } from '../../src/core/materials/intake/picture-tokens'
import { planOutgoing } from '../../src/core/materials/pictures/picture-plan'
import { stripImageMetadata } from '../../src/core/materials/pictures/strip-metadata'
import { chatReaderTools } from '../../src/core/materials/tools'
import { library, seatsAt } from '../support/questions/chat-service'
import { pngPicture } from '../support/servers/sites'
import { startVendors, type VendorReply } from '../support/servers/vendors'

const vendors = await startVendors()
afterAll(() => vendors.close())

const PHOTO = pngPicture(56, 56).body
/** About as large as a picture can be when it is sent. */
const DETAILED = await sharp(randomBytes(590 * 590 * 3), { raw: { width: 590, height: 590, channels: 3 } })
  .png()
  .toBuffer()
/** Handed over in parts too. */
const LONG_SCREENSHOT = pngPicture(100, 4_000).body

const REFUSAL: VendorReply = {
  status: 400,
  body: { error: { type: 'invalid_request_error', message: 'Could not process image' } },
}

/** A library whose seats send pictures. Each is taken to hold some text. */
function album({ refusing, photo = PHOTO }: { readonly refusing?: string; readonly photo?: Buffer } = {}) {
  const { userData, script, open, onDisk } = library()
  script.playAt({
    ...vendors,
    // The refusal depends on the pictures in the body: the same vendor still answers a request
    // without them, and so the question can be committed all the same.
    on: (vendor, responder) =>
      vendors.on(vendor, (request) =>
        vendor === refusing && picturesIn(request.text) > 0 ? REFUSAL : responder(request),
      ),
  })
  const { chat, ask, finished } = open({
    seatFactory: seatsAt(vendors, { pictures: { planOutgoing, stripImageMetadata, pictureTokens } }),
    readerTools: async () => ({
      ...chatReaderTools(),
      // Gives every picture a text, so that a seat which gets no image has something to read and
      // is recorded as 'text'.
      recognizeText: async () => ({
        status: 'complete',
        engine: 'own',
        text: 'To let',
        lines: [],
        durationMs: 0,
      }),
    }),
  })
  // Writes one file and hands out its path as often as asked. Seven photos are thus one path seven
  // times, and each still becomes a material of its own.
  const attachable = (name: string, picture: Buffer) => {
    const path = join(userData, name)
    writeFileSync(path, picture)
    return (count: number) => Array.from({ length: count }, () => ({ path }))
  }
  const photos = attachable('flat.png', photo)
  const longOnes = attachable('chat.png', LONG_SCREENSHOT)
  // The vendors are shared by the tests of this file, so sent() has to skip the requests made
  // before this album.
  const first = vendors.requests.length
  // Both ask and send wait here for a committed run, so a test can read the record or send the
  // next message right after them.
  const answered = async (questionId: string) => {
    expect((await finished(questionId)).run.status).toBe('committed')
    return questionId
  }
  return {
    ask: async (count: number, long = 0) =>
      answered(await ask({ materials: [...longOnes(long), ...photos(count)] })),
    send: async (questionId: string, count: number) => {
      await chat.interject(questionId, 'And now?', 'soft', photos(count))
      await answered(questionId)
    },
    // Replaces the library's own copy with a PNG that lacks its last byte. The attached file stays
    // whole, so photos sent later are not affected.
    damage: (questionId: string, id: string) =>
      writeFileSync(join(userData, 'chat', questionId, 'materials', `${id}.png`), PHOTO.subarray(0, -1)),
    seen: (questionId: string) => onDisk(questionId).materials.map(({ imageSeats }) => imageSeats),
    /** How many pictures went with the first answers to each message. */
    sent: () =>
      vendors.requests
        .slice(first)
        .filter(({ phase }) => phase === 'initial' || phase === 'respond')
        .map(({ text }) => picturesIn(text)),
  }
}

function picturesIn(body: string): number {
  // Matches both spellings, "image" and "input_image". Two pictures cut the body into three parts,
  // and 3 - 1 = 2. The pattern needs JSON without spaces.
  return body.split(/"type":"(?:input_)?image"/).length - 1
}

const SEEN = { A: 'image', B: 'image' }

test('a photo that a vendor refused counts as not seen by its seat', async () => {
  const { ask, seen } = album({ refusing: 'anthropic' })
  // The refusing vendor serves slot A, so its entry falls back to text while B keeps the image.
  expect(seen(await ask(1))).toEqual([{ A: 'text', B: 'image' }])
})

test.each([
  ['seven photos', 7, PHOTO],
  ['as many and as large screenshots as one message can bring', 15, DETAILED],
])('%s all go with one question', async (_name, count, photo) => {
  const { ask, seen, sent } = album({ photo })
  expect(seen(await ask(count))).toEqual(Array(count).fill(SEEN))
  // One request from each of the two seats, with every picture in it.
  expect(sent()).toEqual([count, count])
})

test.each([
  ['three long screenshots', 0, 3, 6],
  ['a long screenshot and six photos', 6, 1, 7],
])('of %s each is seen, and parts of the long ones while there is room', async (_, count, long, all) => {
  const { ask, seen, sent } = album()
  expect(seen(await ask(count, long))).toEqual(Array(count + long).fill(SEEN))
  // Three long screenshots go as six pictures, three more than there are files. One long
  // screenshot beside six photos makes seven, one for each file, with no extra part.
  expect(sent()).toEqual([all, all])
})

test('a conversation goes on past a broken photo and past all that a call can carry; what was seen stays so', async () => {
  const { ask, send, damage, seen, sent } = album()
  const questionId = await ask(3)
  damage(questionId, 'M2')
  await send(questionId, 2)
  await send(questionId, 13)
  // Two seats answer each message, hence the pairs. Earlier photos go along again: 3, then 3 - 1
  // broken + 2 = 4, then 4 + 13 = 17, of which 15 are sent.
  expect(sent()).toEqual([3, 3, 4, 4, 15, 15])
  // 3 + 2 + 13 = 18 materials. M2 loses its image for both seats, whereas the two photos that no
  // longer fitted into the last call keep theirs.
  expect(seen(questionId)).toEqual([SEEN, { A: 'text', B: 'text' }, ...Array(16).fill(SEEN)])
})
