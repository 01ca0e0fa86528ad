/** What the renderer of PDF pages prints when it is done. */
import { z } from 'zod'

const edge = z.int().min(1).max(16_384)

const rasterPageSchema = z.looseObject({
  /** The page's number, from 1. */
  index: z.int().min(1),
  width: edge,
  height: edge,
  png: z.string().min(1),
  ink_fraction: z.number().min(0).max(1),
  text_len: z.int().min(0),
  text: z.string(),
  fonts: z.array(z.string()).default([]),
  scale_reduced: z.boolean().default(false),
})

const rasterOutputSchema = z.looseObject({
  page_count: z.int().min(0),
  rendered_pages: z.int().min(0),
  dpi: z.number().positive(),
  pages: z.array(rasterPageSchema),
})

export type RasterPage = z.input<typeof rasterPageSchema>
export type RasterOutput = z.input<typeof rasterOutputSchema>

/** Null for anything that is not a report. */
export function parseRasterOutput(stdout: string): RasterOutput | null {
  try {
    return rasterOutputSchema.parse(JSON.parse(stdout))
  } catch {
    // Neither the JSON's fault nor the schema's would change what the caller does.
    return null
  }
}
