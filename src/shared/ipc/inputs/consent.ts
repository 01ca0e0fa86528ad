/** What the window may send on the consent channels. */
import { z } from 'zod'
import { SEAT_VENDORS } from '../../seats/seat-providers'

const provider = z.enum(SEAT_VENDORS)

export const consentStatusInputSchema = z.strictObject({ takePending: z.boolean().optional() })

export const consentAcceptInputSchema = z.strictObject({
  provider,
  copyVersion: z.string().min(1),
  epoch: z.int().min(0),
})

export const consentRevokeInputSchema = z.strictObject({ provider })
