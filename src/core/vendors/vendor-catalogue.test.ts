/*
 * Tests the catalogue from the single address up to the finished endpoints. Most cases spread a
 * real row, spoil one or more fields and load it again; issuesOf turns the thrown ZodError into
 * short texts of path and message, so that a case can name exactly which faults are reported and
 * where.
 */
import { expect, test } from 'vitest'
import { ZodError } from 'zod'
import { DEFAULT_ENDPOINTS, endpointsOf, httpsRoot, loadVendorCatalogue, vendors } from './vendor-catalogue'

test.each([
  ['https://api.example.com', true],
  ['https://api.example.com:8443/', true],
  ['https://api.example.com/v1', false],
  ['https://api.example.com//', false],
  ['https://api.example.com?', false],
  ['https://api.example.com/#', false],
  ['https://user@api.example.com', false],
  ['https://api.example.com\\v1', false],
  [' https://api.example.com', false],
  ['https://api.exa\nmple.com', false],
  ['http://api.example.com', false],
  ['https://', false],
])('%j is an HTTPS root: %s', (text, expected) => {
  expect(httpsRoot(text)).toBe(expected)
})

/**
 * Picked by position: both names hold only while the catalogue begins with these two vendors in
 * this order.
 */
const anthropic = vendors[0]
const openai = vendors[1]

function issuesOf(data: unknown): string[] {
  try {
    loadVendorCatalogue(data)
    return []
  } catch (error) {
    // Anything but a refusal by the schema is thrown on, so a crash cannot pass for a reported
    // issue.
    if (!(error instanceof ZodError)) throw error
    return error.issues.map(({ path, message }) => `${path.join('.')} ${message}`)
  }
}

const OTHER = 'https://other.example.com'

test.each([
  [
    'an address that belongs to no root',
    { reachUrls: [anthropic?.base, OTHER] },
    ['0.reachUrls.1 catalogue_reach_host'],
  ],
  ['an unknown alias', { aliases: [OTHER] }, ['0.aliases.0 catalogue_alias_unknown']],
  [
    'a broken base, which hides what hosts would tell',
    { base: 'https://api.anthropic.com/v1', aliases: [OTHER], credentialRef: 'openai' },
    ['0.base catalogue_https_root', '0.credentialRef catalogue_credential_ref'],
  ],
  ['the price of another vendor', { priceKey: 'openai' }, ['0.priceKey catalogue_price_key']],
  ['a model twice', { models: [{ id: 'a' }, { id: 'a' }] }, ['0.models catalogue_model_duplicate']],
])('the catalogue refuses %s', (_name, fields, expected) => {
  expect(issuesOf([{ ...anthropic, ...fields }])).toEqual(expected)
})

test('the catalogue refuses a vendor twice, an unknown field and pictures', () => {
  // The repeated row is reported, at index 2, and not the first one.
  expect(issuesOf([openai, anthropic, openai])).toEqual(['2.id catalogue_id_duplicate'])
  expect(issuesOf([{ ...openai, key: 'x' }])).toHaveLength(1)
  expect(issuesOf([{ ...openai, capabilities: { webSearch: null, images: true } }])).toHaveLength(1)
  expect(issuesOf([])).toHaveLength(1)
})

test('only vendors that are offered have an endpoint', () => {
  // Leaving out both optional fields lets the schema's defaults show in the checked row.
  const { aliases: _, experimental: __, ...row } = { ...anthropic, offered: false }
  const [checked] = loadVendorCatalogue([row])
  expect(checked).toMatchObject({ aliases: [], experimental: true })
  expect(endpointsOf(loadVendorCatalogue([row, openai]))).toEqual({ openai: DEFAULT_ENDPOINTS.openai })
  expect(Object.keys(DEFAULT_ENDPOINTS)).toEqual(vendors.map(({ id }) => id))
})
