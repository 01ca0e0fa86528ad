/** The maker's pages that the Help menu opens in the user's browser. */
import { parseUrl } from '../../shared/basics/parse-url'
import { PALIMORE_SITE, PRODUCT_NAME } from '../../shared/product'
import { desktop } from '../desktop'

export type LegalPage = 'support' | 'privacy' | 'terms'

/** The product's name as it stands in an address. */
function productSlug(name: string): string {
  return name.toLowerCase().replace(/[^a-z0-9]/g, '')
}

export function legalLinkUrl(page: LegalPage, name: string = PRODUCT_NAME): string {
  const slug = productSlug(name)
  if (slug === '') throw new Error('LegalLinkRefused: no product slug')
  return `${PALIMORE_SITE}/${slug}/${page}/`
}

export async function openHttpsExternal(address: string): Promise<void> {
  if (parseUrl(address)?.protocol !== 'https:') {
    throw new Error('AppMenuLinkRefused: only https links open from the menu')
  }
  await desktop().openExternal(address)
}
