/** The photos of a question: however many and large they are, it is answered, and its record says who has seen them. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { pictureTokens } from '../../src/core/materials/intake/picture-tokens'
import { planOutgoing } from '../../src/core/materials/pictures/picture-plan'
import { stripImageMetadata } from '../../src/core/materials/pictures/strip-metadata'
import { plainPng } from '../support/materials/pictures'
import { library, seatsAt } from '../support/questions/chat-service'
import { pngPicture } from '../support/servers/sites'
import { startVendors, type VendorReply } from '../support/servers/vendors'

const vendors = await startVendors()
afterAll(() => vendors.close())

const PHOTO = pngPicture(56, 56).body
/** As large as a picture can be when it is sent. */
const DETAILED = plainPng({ bytes: 1_050_000 })

const REFUSAL: VendorReply = {
  status: 400,
  body: { error: { type: 'invalid_request_error', message: 'Could not process image' } },
}

/** A library whose seats send pictures. Every photo is read as that one. */
function album({ refusing, photo = PHOTO }: { readonly refusing?: string; readonly photo?: Buffer } = {}) {
  const { userData, script, open, onDisk } = library()
  script.playAt({
    ...vendors,
    on: (vendor, responder) =>
      vendors.on(vendor, (request) =>
        vendor === refusing && picturesIn(request.text) > 0 ? REFUSAL : responder(request),
      ),
  })
  const { chat, ask, finished } = open({
    seatFactory: seatsAt(vendors, { pictures: { planOutgoing, stripImageMetadata, pictureTokens } }),
    extract: async () => ({ text: '', tool: 'own', image: photo }),
  })
  const path = join(userData, 'flat.png')
  writeFileSync(path, PHOTO)
  const photos = (count: number) => Array.from({ length: count }, () => ({ path }))
  const first = vendors.requests.length
  const answered = async (questionId: string) => {
    expect((await finished(questionId)).run.status).toBe('committed')
    return questionId
  }
  return {
    ask: async (count: number) => answered(await ask({ materials: photos(count) })),
    send: async (questionId: string, count: number) => {
      await chat.interject(questionId, 'And now?', 'soft', photos(count))
      await answered(questionId)
    },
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
  return body.split(/"type":"(?:input_)?image"/).length - 1
}

const SEEN = { A: 'image', B: 'image' }

test('a photo that a vendor refused counts as not seen by its seat', async () => {
  const { ask, seen } = album({ refusing: 'anthropic' })
  expect(seen(await ask(1))).toEqual([{ A: 'none', B: 'image' }])
})

test.each([
  ['seven photos', 7, PHOTO],
  ['as many and as large screenshots as one message can bring', 15, DETAILED],
])('%s all go with one question', async (_name, count, photo) => {
  const { ask, seen, sent } = album({ photo })
  expect(seen(await ask(count))).toEqual(Array(count).fill(SEEN))
  expect(sent()).toEqual([count, count])
})

test('a conversation goes on past a broken photo and past all that a call can carry; what was seen stays so', async () => {
  const { ask, send, damage, seen, sent } = album()
  const questionId = await ask(3)
  damage(questionId, 'M2')
  await send(questionId, 2)
  await send(questionId, 13)
  expect(sent()).toEqual([3, 3, 4, 4, 15, 15])
  expect(seen(questionId)).toEqual([SEEN, { A: 'none', B: 'none' }, ...Array(16).fill(SEEN)])
})
