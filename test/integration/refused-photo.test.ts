/** A photo that one seat's vendor does not take: the question goes on, and its record says who has seen the photo. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { pictureTokens } from '../../src/core/materials/intake/picture-tokens'
import { planOutgoing } from '../../src/core/materials/pictures/picture-plan'
import { stripImageMetadata } from '../../src/core/materials/pictures/strip-metadata'
import { createPictureSeat } from '../../src/core/seats/seat-factory'
import { createDirectApiFetch } from '../../src/core/seats/transport/vendor-network'
import { library } from '../support/questions/chat-service'
import { pngPicture } from '../support/servers/sites'
import { startVendors, type VendorReply } from '../support/servers/vendors'

/**
 * One set of vendor servers serves the whole file. The top-level await has them listening before
 * the test is registered, and the hook closes them after it.
 */
const vendors = await startVendors()
afterAll(() => vendors.close())

const REFUSAL: VendorReply = {
  status: 400,
  body: { error: { type: 'invalid_request_error', message: 'Could not process image' } },
}

test('a photo that a vendor refused counts as not seen by its seat', async () => {
  const { userData, script, open, onDisk } = library()
  script.playAt({
    ...vendors,
    // Wraps the scripted responder. Only a request to anthropic whose text holds an image block
    // gets the 400, so the same seat asking again without the picture is answered by the script.
    on: (vendor, responder) =>
      vendors.on(vendor, (request) =>
        vendor === 'anthropic' && request.text.includes('"type":"image"') ? REFUSAL : responder(request),
      ),
  })
  const deps = {
    keyFor: () => 'a-key-of-the-user',
    fetch: createDirectApiFetch(vendors),
    pictures: { planOutgoing, stripImageMetadata, pictureTokens },
  }
  const { ask, finished } = open({
    seatFactory: (slot, provider, workspace, ...more) =>
      createPictureSeat(slot, provider, workspace, deps, ...more),
    // The extraction yields a picture and no text, so nothing but the image can carry the content
    // of this material to a seat.
    extract: async () => ({ text: '', tool: 'own', image: pngPicture(56, 56).body }),
  })
  const path = join(userData, 'flat.png')
  writeFileSync(path, pngPicture(56, 56).body)
  const questionId = await ask({ materials: [{ path }] })
  expect((await finished(questionId)).run.status).toBe('committed')
  // The run has committed although one request failed with 400. The record keeps the two seats
  // apart: `none` for A, whose picture was turned down, and `image` for B.
  expect(onDisk(questionId).materials).toMatchObject([{ imageSeats: { A: 'none', B: 'image' } }])
})
