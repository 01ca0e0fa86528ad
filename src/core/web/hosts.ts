/** Configuration: the public hosts that the reading of web sources knows by name. */

/** Sites with an official interface, and the hosts of those interfaces. */
export const SITE_HOSTS = Object.freeze({
  wikipedia: 'wikipedia.org',
  arxiv: 'arxiv.org',
  arxivApi: 'export.arxiv.org',
  pubmed: 'pubmed.ncbi.nlm.nih.gov',
  pubmedApi: 'eutils.ncbi.nlm.nih.gov',
  doiResolvers: ['doi.org', 'dx.doi.org'],
  crossrefApi: 'api.crossref.org',
  stackExchange: 'stackexchange.com',
  stackExchangeSites: [
    'stackoverflow.com',
    'superuser.com',
    'serverfault.com',
    'askubuntu.com',
    'mathoverflow.net',
  ],
  stackExchangeApi: 'api.stackexchange.com',
  hackerNews: 'news.ycombinator.com',
  hackerNewsApi: 'hn.algolia.com',
  archiveLookup: 'archive.org',
  archiveSnapshots: 'web.archive.org',
})

export type ApiTerms = { readonly minIntervalMs: number; readonly publishedAt: string }

/** Interfaces whose published terms take the place of a robots file. */
export const OFFICIAL_API_TERMS: ReadonlyMap<string, ApiTerms> = new Map([
  [SITE_HOSTS.pubmedApi, { minIntervalMs: 400, publishedAt: 'https://www.ncbi.nlm.nih.gov/books/NBK25497/' }],
  [SITE_HOSTS.arxivApi, { minIntervalMs: 3000, publishedAt: 'https://info.arxiv.org/help/api/tou.html' }],
  [
    SITE_HOSTS.stackExchangeApi,
    { minIntervalMs: 1000, publishedAt: 'https://api.stackexchange.com/docs/throttle' },
  ],
])

/** A page that names one of these asks its visitor to prove that they are human. */
export const CHALLENGE_HOSTS: readonly string[] = ['captcha-delivery.com', 'verify.meituan.com']

/** Sites made of what their users post. Nobody answers for their pictures, so none is shown with an answer. */
export const USER_POSTED_HOSTS: readonly string[] = [
  'facebook.com',
  'instagram.com',
  'x.com',
  'twitter.com',
  'threads.net',
  'youtube.com',
  'tiktok.com',
  'pinterest.com',
  'reddit.com',
  'quora.com',
  'linkedin.com',
  'tumblr.com',
  'medium.com',
  'weibo.com',
  'zhihu.com',
  'douyin.com',
  'kuaishou.com',
  'bilibili.com',
  'xiaohongshu.com',
  'douban.com',
]
