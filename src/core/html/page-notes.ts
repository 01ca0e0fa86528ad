/** What a page says about itself while it is scanned: title, meta values, date, headings and article pictures. */
import { decodeEntities, decodeField } from './entities'
import type { PageOutline } from './page-outline'
import { ADDRESS_MAX, articlePicture, hostLabels, teaserLink } from './pictures/picture-addresses'
import type { ArticlePicture, PictureClues } from './pictures/picture-choice'
import { jsonLdDate } from './structured-data'
import type { ScannedTag } from './tag-scanner'
import { tidyLine } from './tidy-text'

export const TITLE_CHARS = 300

/**
 * All are counts of characters except `pictures`, which is how many pictures are kept.
 * `description` also limits the shared title and the alt text.
 */
const CAPS = Object.freeze({ heading: 300, publisher: 200, date: 40, description: 600, pictures: 24 })

/** In each list the first key that the page has decides. */
const META_KEYS = Object.freeze({
  publisher: ['og:site_name', 'publisher', 'dc.publisher', 'application-name', 'author', 'article:author'],
  date: [
    'article:published_time',
    'datepublished',
    'date',
    'dc.date',
    'dc.date.issued',
    'pubdate',
    'publish_date',
    'publication_date',
  ],
  share: ['og:image:secure_url', 'og:image', 'og:image:url'],
  shareAlt: ['og:image:alt'],
  card: ['twitter:image', 'twitter:image:src'],
  title: ['og:title'],
  address: ['og:url'],
  type: ['og:type'],
})
/**
 * Any other meta tag is passed over before its content is decoded, so the map of values can't
 * outgrow these lists.
 */
const KEPT_META_KEYS = new Set(Object.values(META_KEYS).flat())

type Attributes = ScannedTag['attributes']
type Heading = { text: string }

export class PageNotes {
  title: string | null = null
  hadScripts = false

  readonly #place: Pick<PageOutline, 'inContent' | 'dropping'>
  /**
   * Lower-case key to decoded content, which is never empty. The first tag with content for a key
   * wins.
   */
  readonly #meta = new Map<string, string>()
  readonly #pictures: ArticlePicture[] = []
  #inTitle = false
  #canonical: string | undefined
  #timeElementDate: string | undefined
  /** The link that the scan is in. Whether it is a teaser is worked out for its first picture. */
  #link: { readonly href: string; isTeaser?: boolean } | null = null
  /** The first heading inside the content, or until there is one, the page's first. */
  #heading: Heading | null = null
  /**
   * The same object as `#heading` while that h1 is open, so text added here shows up there. Null
   * once an h1 ends.
   */
  #openHeading: Heading | null = null
  #contentHeadings = 0

  /** `place` tells where the scan stands, and hears of each tag after these notes. */
  constructor(place: Pick<PageOutline, 'inContent' | 'dropping'>) {
    this.#place = place
  }

  /**
   * Title, link and h1 need their end tags, so they are tested before the line that drops all
   * other end tags.
   */
  addTag({ name, closing, attributes }: ScannedTag): void {
    if (name === 'title') this.#inTitle = !closing
    else if (name === 'a') this.#link = closing ? null : { href: attributes.get('href') ?? '' }
    else if (name === 'h1' && closing) this.#openHeading = null
    else if (closing) return
    else if (name === 'h1') this.#openH1()
    else if (name === 'script') this.hadScripts = true
    else if (name === 'meta') this.#readMeta(attributes)
    else if (name === 'link') this.#readLink(attributes)
    else if (name === 'img') this.#readPicture(attributes)
    else if (name === 'time') this.#readTime(attributes)
  }

  /** The text as the page writes it. */
  addText(raw: string): void {
    // A blank piece gives null, so the title stays open to the next piece. The first one with text
    // is final.
    if (this.#inTitle) this.title ??= line(raw, TITLE_CHARS)
    const heading = this.#openHeading
    // The length is tested before adding and each piece is cut as well, so a heading may pass the
    // cap but stays under twice its size: 299 + 300 = 599 at most.
    if (heading !== null && !this.#place.dropping && heading.text.length < CAPS.heading) {
      heading.text += raw.slice(0, CAPS.heading)
    }
  }

  /**
   * The order of the list decides, not that of the page: `article:published_time` beats a `date`
   * that stands earlier in the page.
   */
  meta(field: keyof typeof META_KEYS): string | undefined {
    return META_KEYS[field].map((key) => this.#meta.get(key)).find((value) => value !== undefined)
  }

  publisher(): string | null {
    return line(this.meta('publisher'), CAPS.publisher)
  }

  /** The date as the page writes it. */
  publishedAt(html: string): string | null {
    // The structured data is searched only when neither a meta tag nor a time element gave a date.
    return line(this.meta('date') ?? this.#timeElementDate ?? jsonLdDate(html), CAPS.date)
  }

  /**
   * Meant for the end of the scan, since title, heading and addresses may still change before. A
   * missing title or heading joins as an empty string.
   */
  pictureClues(): PictureClues {
    const shareTitle = this.meta('title')?.slice(0, CAPS.description)
    return {
      share: line(this.meta('share'), ADDRESS_MAX),
      shareAlt: this.meta('shareAlt')?.slice(0, CAPS.description) ?? '',
      card: line(this.meta('card'), ADDRESS_MAX),
      pictures: this.#pictures,
      subject: [this.title, shareTitle, this.#heading?.text].join(' '),
      site: `${hostLabels(this.#canonical)} ${hostLabels(this.meta('address'))}`,
    }
  }

  #openH1(): void {
    const { inContent } = this.#place
    if (inContent) this.#contentHeadings += 1
    // An h1 before the article is taken at first; the first one inside it has count 1 and replaces
    // it; the next has count 2 and is ignored as a heading, though its count still stops the
    // pictures.
    if (this.#heading !== null && !(inContent && this.#contentHeadings === 1)) return
    this.#heading = { text: '' }
    this.#openHeading = this.#heading
  }

  #readMeta(attributes: Attributes): void {
    const key = (
      attributes.get('property') ??
      attributes.get('name') ??
      attributes.get('itemprop')
    )?.toLowerCase()
    if (key === undefined || !KEPT_META_KEYS.has(key) || this.#meta.has(key)) return
    const content = decodeField(attributes.get('content') ?? '')
    // Empty content is not stored, so a later tag with the same key, or the next key in the list,
    // can still supply the value.
    if (content !== '') this.#meta.set(key, content)
  }

  #readLink(attributes: Attributes): void {
    const href = attributes.get('href')
    if (href === undefined || href.length > ADDRESS_MAX) return
    if (attributes.get('rel')?.trim().toLowerCase() === 'canonical') this.#canonical ??= decodeEntities(href)
  }

  #readTime(attributes: Attributes): void {
    // Other time elements may date anything on the page, so only one marked as the publication
    // date counts. Without a `datetime` it leaves the field open for the next.
    if (attributes.has('pubdate') || attributes.get('itemprop')?.toLowerCase() === 'datepublished') {
      this.#timeElementDate ??= attributes.get('datetime')
    }
  }

  #readPicture(attributes: Attributes): void {
    // A second heading inside the content begins the next story.
    if (this.#contentHeadings >= 2 || this.#pictures.length >= CAPS.pictures) return
    if (this.#place.dropping || !this.#place.inContent) return
    if (this.#link !== null) {
      // Worked out once for each link, against the canonical address met so far. A link to a
      // picture file is no teaser, so an enlargeable picture is kept.
      this.#link.isTeaser ??= teaserLink(this.#link.href, this.#canonical)
      if (this.#link.isTeaser) return
    }
    const address = articlePicture(attributes)
    if (address === null) return
    const alt = `${attributes.get('alt') ?? ''} ${attributes.get('title') ?? ''}`
    this.#pictures.push({ address, alt: decodeEntities(alt.slice(0, CAPS.description)) })
  }
}

/**
 * Gives null, never an empty string, so that callers can fall back with `??`. The cap counts the
 * characters left after tidying.
 */
function line(value: string | null | undefined, cap: number): string | null {
  return tidyLine(value ?? '').slice(0, cap) || null
}
