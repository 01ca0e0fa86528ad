/** What a document's first bytes say that it is. */

const HEIC_BRAND = /heic|heix|hevc|hevx|mif1|msf1/

export function isPdf(bytes: Buffer): boolean {
  return bytes.toString('latin1', 0, 5) === '%PDF-'
}

export function isZip(bytes: Buffer): boolean {
  return bytes.toString('latin1', 0, 4) === 'PK\x03\x04'
}

export function isHeic(bytes: Buffer): boolean {
  const head = bytes.toString('latin1', 0, 64)
  // A box length fills the first four bytes, so "ftyp" starts at 4. The brand may stand anywhere
  // in the rest of the 64 bytes, which includes the compatible brands.
  return head.length >= 16 && head.startsWith('ftyp', 4) && HEIC_BRAND.test(head.slice(8))
}
