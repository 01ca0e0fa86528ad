/** Web sources: how a page was fetched, quoted and judged, and the statements drawn from pages. */
import type { TextTree } from '../text-tree'

/**
 * A source is described in three layers, named by the `layer_` labels: was the page fetched, was
 * the quote located, does it support the claim. A later layer depends on the earlier one, so a
 * page that was not retrieved gives `source_unavailable` for its quote. Matching is strict: a page
 * with "Solar Power" and a quote "solar power" falls under `verbatim_case_insensitive`, which is
 * worded as no match. `network_disabled` and `offline` exist twice, under `fetch` for one page and
 * under `notice` for the whole answer or conversation. {{product}} in `unregistered` stands only
 * in the English half.
 */
export const SOURCE_STATE_TEXTS = {
  fetch: {
    fetched: ['Page retrieved', '已获取页面'],
    unsupported_format: ['Not checked: this format is not supported yet', '未检查：格式暂不支持'],
    extraction_failed: [
      'Page retrieved, but no readable text could be extracted',
      '已获取页面，但未能提取正文',
    ],
    login_required: ['Could not retrieve this page: sign-in required', '无法获取该页面：需要登录'],
    http_error: ['Could not retrieve this page: HTTP {{status}}', '无法获取该页面：HTTP {{status}}'],
    timeout: ['Could not retrieve this page: timed out', '无法获取该页面：超时'],
    too_large: ['Could not retrieve this page: too large', '无法获取该页面：页面过大'],
    blocked: [
      'Could not retrieve this page: the address is refused by the safety rules',
      '无法获取该页面：地址被安全规则拒绝',
    ],
    blocked_proxy_fake_ip: [
      'Your proxy resolved this address into a reserved range, so it was not retrieved under the safety rules. Switch the proxy to system-proxy mode and try again.',
      '你的代理把网址解析成了保留地址，按安全规则未获取；可把代理切到系统代理模式后重试。',
    ],
    unreachable: ['Could not retrieve this page: unreachable', '无法获取该页面：无法连接'],
    network_disabled: ['Not retrieved: web access is off', '未获取：联网取来源已关闭'],
    offline: ['Not retrieved: offline', '未获取：当前离线'],
    source_limit: [
      'Not retrieved: the pages that can be read for each message were used up',
      '未获取：每条消息可读取的网页数已达上限',
    ],
    blocked_by_site: [
      'Not retrieved: the site declined automated access. Open it in your browser and drag the content in.',
      '未获取：该站拒绝自动访问。可在浏览器里打开，把内容拖进来。',
    ],
    robots_disallowed: [
      "Not retrieved: the site's robots.txt does not allow automated reading of this page",
      '未获取：站点的 robots.txt 不允许自动读取该页',
    ],
    paywalled: ['Text not taken: this page is behind a paywall', '未取正文：该页需付费'],
  },
  via: {
    render: ["Read after running the page's own scripts", '运行页面自身脚本后读取'],
    official_api: ["From the site's official API", '来自该站官方接口'],
    rss: ["From the site's own feed", '来自该站自己的 RSS 源'],
    wayback: ['From an Internet Archive (Wayback) snapshot', '来自互联网档案馆（Wayback）存档快照'],
  },
  quote: {
    verbatim: ['Quote located in the page', '原文已定位'],
    verbatim_case_insensitive: [
      'The page has these words only in different capitalisation, so the quote is not counted as matched',
      '页面里这段文字只有大小写不同，不算逐字对上',
    ],
    not_found: ['Page retrieved, but the quoted text was not found in it', '已获取页面，但未找到所引原文。'],
    paraphrase_declared: [
      'Paraphrased from the page (declared by the model, not checked word for word)',
      '概括自该段（模型声明，宿主未逐字核对）',
    ],
    quote_too_short: [
      'Quote too short to count: a number, unit or date alone is not a match',
      '引文过短：只有数字、单位或日期，不作为原文命中',
    ],
    source_unavailable: [
      'Source not retrieved, so the quote could not be located',
      '来源未获取，无法定位原文',
    ],
  },
  support: {
    supports: ['AI check: supports', 'AI 判断支持'],
    partial: ['This source supports only part of the claim.', '该来源只支持其中一部分。'],
    not_supported: ['AI check: does not support', 'AI 判断不支持'],
    contradicts: ['This source disagrees with this claim.', '该来源与这条主张不一致。'],
    taken_back: ['AI check: doubted at first, not any more', 'AI 起初有疑问，现已不再坚持'],
    unjudged: ['Support not checked by the other AI', '支持关系未经另一家 AI 检查'],
  },
  notice: {
    network_disabled: [
      'Web access is off for this whole conversation; external facts were not checked live.',
      '这个对话全程不联网；外部事实未做实时查证。',
    ],
    offline: [
      'Currently offline. This answer relies on prior knowledge and the material you provided.',
      '当前离线。以下回答基于已有知识和你提供的材料。',
    ],
    fetch_failed: [
      'This page could not be retrieved; the citation has not been checked.',
      '本次无法获取该页面，尚未核对引用。',
    ],
    same_source_once: [
      'Both AIs citing the same page counts as one source, not two.',
      '两家引用同一网页，只算一份证据。',
    ],
  },
  label: {
    located_and_checked: [
      'Quote located, and its support checked by the other AI',
      '原文已定位，支持关系已由另一家 AI 检查',
    ],
    unregistered: ['Provided by the model; not retrieved by {{product}}', '模型提供，宿主未获取'],
    layer_fetch: ['Page retrieval', '页面获取'],
    layer_quote: ['Quote location', '原文定位'],
    layer_support: ['Support (AI judgement)', 'AI 支持判断'],
  },
  setting: {
    label: ['Fetch sources from the web', '联网取来源'],
    hint: [
      '{{product}} retrieves the pages the AIs name in their answers and checks, and any web addresses you write in your question, so citations can be checked. Off means {{product}} fetches no pages for questions you ask from then on (follow-ups on a question already under way may still fetch pages; requests to the AI vendors are sent as usual).',
      '{{product}} 会获取两家 AI 在回答和检查里列出的网页，以及你在问题里写的网址，用来核对引用。关闭后，{{product}} 不再为此后提出的问题获取网页（已在进行的问题，追问时仍可能获取网页；发给 AI 厂家的请求照常发送）。',
    ],
  },
} as const satisfies TextTree

/**
 * In `cq.by` the English noun follows the count: n = 1 gives "1 source-confirmed statement", n = 3
 * gives "statements"; Chinese needs no plural, so it has plain {{n}}. `notAdopted` wraps a text
 * from `reason`, as in "Not adopted: Quotation too short". `copySourceUnquoted` exists so that a
 * source without quotes leaves no empty "quotation:" behind. `notOpenedWhy` has its limits typed
 * in, in both languages: by its wording a 2,500-character message counts as a file, a
 * 400-character one only beside an attached file. The Single variants avoid speaking of a second
 * AI or a cross-check that took place.
 */
export const CITATION_TEXTS = {
  cq: {
    agreedSource: ['Both agree after checking sources', '核对来源后两家一致'],
    confirm: ['Source confirmation', '来源确认'],
    noOriginal: ['Supplement; no replaced original', '补充内容，没有被替换的原说法'],
    supplement: ['Source supplement', '来源补充'],
    origin: [
      'Checked against sources {{sources}} · proposed by {{author}}, confirmed by {{confirmer}} · original: {{original}}',
      '已对照来源 {{sources}} 核对 · {{author}} 提出，{{confirmer}} 确认 · 原说法：{{original}}',
    ],
    notAdopted: ['Not adopted: {{reason}}', '未采用：{{reason}}'],
    workSource: ['Confirmed against sources {{sources}}', '已对照来源 {{sources}} 确认'],
    copySourceUnquoted: [
      '[{{n}}] {{title}} {{url}} (retrieved {{at}})',
      '[{{n}}] {{title}} {{url}}（获取于 {{at}}）',
    ],
    copySource: [
      '[{{n}}] {{title}} {{url}} (retrieved {{at}}; quotation: {{quotes}})',
      '[{{n}}] {{title}} {{url}}（获取于 {{at}}；引文：{{quotes}}）',
    ],
    by: [
      'Quick answer · {{claim}} texts and {{n}} source-confirmed {{n, plural(one: statement; many: statements)}}; {{org}} orders without rewriting',
      '快答 · 两家{{claim}}原文和 {{n}} 条经来源确认的陈述；{{org}} 只排序，不改写',
    ],
    counts: [
      'Source corrections adopted: {{a}}; supplements: {{b}}; not adopted: {{c}}',
      '采用来源更正 {{a}} 条；补充 {{b}} 条；未采用 {{c}} 条',
    ],
    phase: ['Confirmation', '确认'],
    reason: {
      no_quote: ['No source quotation', '未提供网页原文'],
      source_not_fetched: ['Quoted page was not retrieved', '引用的网页未取回'],
      quote_not_located: ['Quotation not located in the page', '引文未在网页原文中定位'],
      quote_too_short: ['Quotation too short', '引文过短'],
      quote_paraphrase: ['Quotation is a paraphrase', '引文是概括，非原文'],
      number_mismatch: ['Numbers or dates do not match the quotation', '数字或日期与引文不符'],
      number_unparsed: ['Number or date format could not be checked', '数字或日期暂无法核对'],
      target_invalid: ['Correction target is invalid', '更正对象不成立'],
      conflict: ['Source statements conflict', '来源陈述互相矛盾'],
      confirm_rejected: ['The other seat did not confirm', '另一席核对后不同意'],
      confirm_missing: ['The other seat did not confirm in time', '另一席未在时限内完成核对'],
      stale_version: ['Statement belongs to an earlier question version', '该陈述属于旧版问题'],
      invalid_statement: ['Invalid source statement', '来源陈述格式不成立'],
    },
  },
  source: {
    open: ['Open source {{n}}', '打开来源 {{n}}'],
    noNumber: ['—', '—'],
    callsItself: ['The page calls its site “{{name}}”', '网页自称「{{name}}」'],
    citedBoth: ['cited by both', '两家都引用'],
    citedBy: ['cited by {{seat}}', '{{seat}} 引用'],
    proposedBy: ['proposed by {{seat}}', '{{seat}} 提出'],
    unused: ['not used in the answer', '答案中未用到'],
    userWritten: ['an address you wrote', '你写的网址'],
    userUrlsUnread: [
      'These addresses you wrote in the question were not read:',
      '你在问题里写的这些网址没有读到：',
    ],
    userUrlPaste: [
      "The site declined automated access. Paste the page's content into the chat or drag it in.",
      '该站拒绝自动访问。请把页面内容粘贴到对话里，或拖进来。',
    ],
    userUrlPasteMore: [
      "Paste the page's content into the chat or drag it in.",
      '请把页面内容粘贴到对话里，或拖进来。',
    ],
    userUrlOverLimit: [
      'Only the first {{n}} addresses of each message are read; this one was not.',
      '每条消息只读前 {{n}} 个网址，这一个没有读。',
    ],
    userUrlNotRead: ['This address was not read.', '这个网址没有读到。'],
    forClaim: ['Claim: {{text}}', '主张：{{text}}'],
    claimMissing: ['The claim is missing from this record', '记录里找不到这条主张'],
    refusalLoopback: ['Loopback address', '本机回环地址'],
    refusalLinkLocal: ['Link-local address', '链路本地地址'],
    refusalPrivate: ['Private network address', '内网地址'],
    judgedBy: ["{{judge}} judged {{owner}}'s claim", '{{judge}} 对 {{owner}} 主张的判断'],
    noQuote: ['No quote given', '未给出引文'],
    materials: ['Your material', '你的材料'],
    material: ['Provided by you', '由你提供'],
    notInFile: ['The quoted text was not found in this file', '在这个文件里未找到所引原文'],
    links: ['Unregistered links', '未登记的链接'],
    linkIn: ["in {{seat}}'s first answer", '见 {{seat}} 的初答'],
    notOpened: ['Pages that were not opened', '没有打开的网页'],
    notOpenedWhy: [
      'The AI had read a file of yours together with another one or with text from the web, so an address of its own making could have carried text of your files out. Only addresses in your own text and in its own search results are opened then; of a message of more than 300 characters, which may be a pasted one, only the first 4. A zip counts as two files, and a message of more than 2,000 characters as one, beside an attached file one of more than 300.',
      '这个 AI 同时读过你的一个文件和另一个文件或网上的内容，它自己给出的网址有可能把文件里的文字带出去。这时只打开你自己写的网址和它搜索到的网址；超过 300 个字符的消息可能是粘贴来的，其中只算前 4 个网址。一个 zip 算两个文件，超过 2,000 个字符的消息算一个文件，附有文件时超过 300 个字符就算。',
    ],
    linkInAnswer: ['in the answer', '见答案'],
    none: ['No source registered', '没有登记的来源'],
    supportSingle: ['not judged: Single has no cross-check', '未判断：单答没有交叉检查'],
    webHintSingle: [
      '{{product}} retrieves the pages the AI lists in its answer, and any web addresses you write in your question, so citations can be checked. Off means {{product}} fetches no pages for questions you ask from then on (follow-ups on a question already under way may still fetch pages; requests to the AI vendor are sent as usual).',
      '{{product}} 会获取 AI 在回答里列出的网页，以及你在问题里写的网址，用来核对引用。关闭后，{{product}} 不再为此后提出的问题获取网页（已在进行的问题，追问时仍可能获取网页；发给 AI 厂家的请求照常发送）。',
    ],
  },
} as const satisfies TextTree
