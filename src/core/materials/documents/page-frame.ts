/**
 * What stands above and below the text of every page of a letter or an invoice: often the sender, the number and the bank
 * account.
 */
export type PageFrame = { readonly header: ReadonlySet<string>; readonly footer: ReadonlySet<string> }

/** Given once, the number of some page would only puzzle. */
const PAGE_NUMBER = /^[^\p{L}\p{N}]*\d{1,3}[^\p{L}\p{N}]*$/u

/** The text with each header before it and each footer after it, once, however many pages and sections have it. */
export function withinFrame(body: string, { header, footer }: PageFrame): string {
  const marked = (mark: string, texts: ReadonlySet<string>) =>
    [...texts].filter((text) => text !== '' && !PAGE_NUMBER.test(text)).map((text) => `${mark}\n${text}`)
  return [...marked('[header]', header), ...(body ? [body] : []), ...marked('[footer]', footer)].join('\n')
}
