/**
 * The words that the user agrees to. A stored consent names the version of this wording, so a change of what a
 * row means needs a new `CONSENT_COPY_VERSION` in the main process. The digests keep it from changing unnoticed.
 */
import type { Language } from '../../shared/question/vocabulary'

/**
 * One text for each language, plus an origin that decides which other fields belong to the entry.
 * Only the legal origin takes a row name and a digest, and it has to have both. The tables below
 * are checked with `satisfies` instead of being declared as records of this type, so their exact
 * keys survive: `CopyKey` in consent-copy.ts is built from them, and a misspelt literal key fails
 * to compile. A further language in `Language` would make each entry incomplete until its text is
 * added.
 */
type CopyEntry = Readonly<Record<Language, string>> &
  (
    | { readonly origin: 'drafted' | 'user-approved' }
    | {
        /**
         * The digest test picks its entries by this exact value. An entry moved to another origin
         * is skipped there, and its wording can then change without a failing test. The comparison
         * also narrows the union, which is what lets the test read `legalSha256` without a cast.
         * For an entry that keeps this origin, a changed character in either language, even a
         * space or a full stop, gives another digest and fails the test.
         */
        readonly origin: 'legal-v1.5'
        /**
         * The name of the passage within the legal wording, which need not resemble the key of the
         * entry: 'dialog.allow' has 'mainButton' and 'dialog.privacyLink' has 'link'. It takes no
         * part in the digest, so a wrong name here does not fail the digest test.
         */
        readonly legalRow: string
        /** SHA-256 of the Chinese text, a line feed and the English text. */
        readonly legalSha256: string
      }
  )

/** The row on what is sent, for a build with attachments and for one without. */
export const ROW2_VARIANTS = {
  withAttachments: {
    origin: 'user-approved',
    en: 'What is sent: your question, the conversation text, and the files and images you attach. For files, the recognised text and the file names are sent. For images, Anthropic and OpenAI models receive the image itself (or the recognised text when the provider refuses the image); other providers receive the text recognised in the image.',
    zh: '发送的内容：你的问题、对话文字，以及你附上的文件和图片。文件发送的是识别出的文字和文件名。图片方面，Anthropic 和 OpenAI 的模型会收到图片本身（服务商拒收图片时改发识别出的文字），其他服务商收到的是从图片中识别出的文字。',
  },
  textOnly: {
    origin: 'legal-v1.5',
    legalRow: 'row2',
    legalSha256: '83d4159403ef1493dd6b21511fa0652e9a14003424a5bd183a2461071d3c310d',
    en: 'What is sent: the text you type, and the earlier questions and answers of the same conversation.',
    zh: '发送的内容：你输入的文字，以及同一对话中此前的问题和回答。',
  },
} as const satisfies Record<string, CopyEntry>

/**
 * Row 2 is absent because `copyText` takes 'dialog.row2' from the variants above. Some keys are
 * put together at run time, `dialog.row${row}` and `settings.state.${state}`, so a search for the
 * full key may find no use of an entry that is needed. Texts keep their placeholders here, and
 * digests are taken over them in that form; `fill` replaces them later, so another product name
 * leaves the digests valid. The texts of 'error.required', 'dialog.saveFailed' and
 * 'settings.revokeFailed' must equal their counterparts in `ERROR_COPY` in both languages, which a
 * test checks.
 */
export const COPY_ENTRIES = {
  'dialog.title': {
    origin: 'legal-v1.5',
    legalRow: 'title',
    legalSha256: '3ea2c39b902b28fb1f2e9182896d0b6361af3db9dc7f3ed55e7a133c245b2418',
    en: 'Allow your content to be sent to {VENDOR_LIST}?',
    zh: '允许把你的内容发送给 {VENDOR_LIST}？',
  },
  'dialog.row1': {
    origin: 'legal-v1.5',
    legalRow: 'row1',
    legalSha256: 'cd3af9720a34713db20bc96fc7f753622720eb9e499e51fc868c5d775bf18c05',
    en: 'Your conversations do not pass through servers of the {APP_NAME} developer. When you send, {DEVICE} sends the content straight to the providers listed above, with your own API key.',
    zh: '你的对话不经过 {APP_NAME} 开发者的服务器。发送时，{DEVICE} 会用你自己的 API 密钥，把内容直接发给上面列出的服务商。',
  },
  'dialog.row3': {
    origin: 'legal-v1.5',
    legalRow: 'row3',
    legalSha256: 'e45441bd92922a695254b5cc3c48c68b79adea9a82d89c8a16b6afe7174b552d',
    en: "When two providers answer together, each also receives the other's answer and its review, and one of them receives both answers to compose the final reply.",
    zh: '两家服务商一起作答时，每一家还会收到另一家的回答和检查意见；其中一家会收到两份回答，用来整理最终答复。',
  },
  'dialog.row4': {
    origin: 'legal-v1.5',
    legalRow: 'row4',
    legalSha256: '78d4e6d0ef3da744b5ad85aad26804781bed5081fd3db81fa3effa0fbdb2b30b',
    en: 'With web access on, providers that offer it may search the web for you, and on the Mac the App also sends them text read from cited web pages.',
    zh: '开启联网后，提供搜索功能的服务商可能会替你搜索网页；在 Mac 上，本应用还会把从被引用网页读到的文字发给它们。',
  },
  'dialog.row5': {
    origin: 'legal-v1.5',
    legalRow: 'row5',
    legalSha256: '7a6327b7eddc5bd46e1bf2077dc80454b6048ffc3a2f80a322f63a1102e9a05c',
    en: 'Each provider handles, and may keep, your content under its own terms and privacy policy, and may process it outside your country or region as that policy sets out. {APP_NAME} cannot change this.',
    zh: '各服务商按自己的条款和隐私政策处理你的内容，可能会保留这些内容，也可能按其政策在你所在的国家或地区之外处理。{APP_NAME} 无法改变这一点。',
  },
  'dialog.row6': {
    origin: 'legal-v1.5',
    legalRow: 'row6',
    legalSha256: '0c1f01908036ad4f1b8101627a017696b783279866f7626836f1836715a6183d',
    en: 'The provider bills your account for these requests.',
    zh: '这些请求由服务商向你的账户计费。',
  },
  'dialog.row7': {
    origin: 'legal-v1.5',
    legalRow: 'row7',
    legalSha256: 'a09c0ac919b1bae25f9fdb4207c1c34e2b36363c6d0c834040b6cec1f9025815',
    en: "Please do not send sensitive information that you would not want a provider to process, or other people's personal information without their consent.",
    zh: '请不要发送你不希望服务商处理的敏感信息，也不要在未经他人同意时发送其个人信息。',
  },
  'dialog.row8': {
    origin: 'legal-v1.5',
    legalRow: 'row8',
    legalSha256: '8ecd8170ffd3abd6593bcead221cbc8b927c05b9e8fc2b0a4f818fca67a10b26',
    en: 'Without your agreement here, the App sends no request to that provider. You can withdraw at any time in Settings → API keys. Withdrawing only stops future sending; it deletes nothing the provider has received and does not revoke your key with the provider.',
    zh: '没有你在这里的同意，本应用不会向该服务商发送任何请求。你可以随时在「设置 → API 密钥」中撤回。撤回只会停止今后的发送，不会删除服务商已经收到的内容，也不会吊销你在该服务商的密钥。',
  },
  'dialog.privacyLink': {
    origin: 'legal-v1.5',
    legalRow: 'link',
    legalSha256: 'e0387838d8f3a33e533153438b5c831b3b1e977939efb87693a66d966a75dccf',
    en: 'Privacy Policy (opens the website in your browser)',
    zh: '隐私政策（用系统浏览器打开官网页面）',
  },
  'dialog.allow': {
    origin: 'legal-v1.5',
    legalRow: 'mainButton',
    legalSha256: 'd4cbe3745ac0c98f54ef1dabf13ecc482caf23725530cbee1a41f92f142c48da',
    en: 'Allow',
    zh: '允许发送',
  },
  'dialog.notNow': {
    origin: 'legal-v1.5',
    legalRow: 'secondaryButton',
    legalSha256: 'c5d4d3935af984cf4a38ec18f800fae9e094fc2c0c5972c9b926b67a0e036930',
    en: 'Not now',
    zh: '暂不',
  },
  'dialog.saveFailed': {
    origin: 'legal-v1.5',
    legalRow: 'saveFailure',
    legalSha256: '4d3f1587ebe631ab700dbe967fceeb0e8ad1513ec65d0341d8fc185e1d80719e',
    en: 'Your choice could not be saved. Nothing was sent.',
    zh: '没能保存你的选择，没有发送任何内容。',
  },
  'dialog.linkFailed': {
    origin: 'drafted',
    en: 'The privacy policy page could not be opened. Please try again later.',
    zh: '没能打开隐私政策页面，请稍后再试。',
  },
  'dialog.copyPending': {
    origin: 'drafted',
    en: 'The consent wording for this provider is not ready yet, so sending content to it cannot be allowed for now.',
    zh: '这家服务商的同意文案还没有准备好，所以现在不能允许向它发送内容。',
  },
  'settings.title': { origin: 'drafted', en: 'Sending content to AI providers', zh: '向 AI 服务商发送内容' },
  'settings.intro': {
    origin: 'drafted',
    en: 'Decide for each provider whether your content may be sent to it. Turning one off stops sending at once, and you are asked again before the next send.',
    zh: '按服务商分别决定是否允许把你的内容发送给它。关闭后立即停止发送，下次发送前会重新询问。',
  },
  'settings.state.granted': { origin: 'drafted', en: 'Allowed', zh: '已允许' },
  'settings.state.needed': { origin: 'drafted', en: 'Not allowed', zh: '未允许' },
  'settings.state.outdated': { origin: 'drafted', en: 'Needs your confirmation again', zh: '需要重新确认' },
  'settings.toggle.label': { origin: 'drafted', en: 'Allow sending', zh: '允许发送' },
  'settings.grantedAt': { origin: 'drafted', en: 'Allowed on: ', zh: '允许时间：' },
  'settings.revokeFailed': {
    origin: 'drafted',
    en: 'Sending to it has stopped for this run, but the withdrawal could not be saved and may be undone by a restart. Please try again.',
    zh: '本次运行中已停止向它发送，但没能保存这次撤回；重启后可能恢复，请重试。',
  },
  'settings.retry': { origin: 'drafted', en: 'Try again', zh: '重试' },
  'settings.unreadable': {
    origin: 'drafted',
    en: 'Your choices cannot be read or saved, so nothing will be sent to any provider.',
    zh: '读不到或存不了你的选择，所以不会向任何服务商发送内容。',
  },
  'settings.copyPending': {
    origin: 'drafted',
    en: 'This provider has no consent wording yet, so it cannot be turned on.',
    zh: '这家服务商暂时没有同意文案，不能开启。',
  },
  'refusal.required': {
    origin: 'drafted',
    en: 'Allow sending to this provider first, then send again.',
    zh: '请先允许把内容发送给该服务商，然后再发送。',
  },
  'refusal.revoked': {
    origin: 'drafted',
    en: 'You withdrew consent for this provider, so this request was not sent.',
    zh: '你已撤回对该服务商的同意，这次请求没有发送。',
  },
  'error.required': {
    origin: 'drafted',
    en: 'Your consent has not been given yet, so nothing was sent.',
    zh: '还没有得到你的同意，没有发送任何内容。',
  },
  'placeholder.device': { origin: 'drafted', en: 'this Mac', zh: '这台 Mac' },
  'placeholder.appName': { origin: 'drafted', en: 'this app', zh: '本应用' },
} as const satisfies Record<string, CopyEntry>
