/** The settings page. */
import type { TextTree } from '../text-tree'

/**
 * Several texts here quote other labels word for word, so renaming one means editing the others in
 * both languages. `searchOffWeb` quotes `webTitle`, `modelNewNote` quotes `modelCatalog.newTag`,
 * and `searchHintQuestion` quotes `label.unregistered` from SOURCE_STATE_TEXTS. The organiser rule
 * (the Claude seat, else seat A) is also told in ROOM_TEXTS under `seats.organizerByTier`. Search
 * limits arrive through {{quick}} and {{deep}}, but the 12.5 in `fontReset` is typed into both
 * halves and has to be changed by hand. The save and load failures say which state still holds:
 * the previous value after a failed save, locked editing after a failed load.
 */
export const SETTINGS_TEXTS = {
  title: ['Settings', '设置'],
  settingSaveFailed: [
    "{{product}} couldn't save this setting. The previous value is still active; try again.",
    '{{product}} 无法保存此设置。原值仍然生效，请重试。',
  ],
  settingsLoading: ['Loading saved settings…', '正在加载已保存的设置…'],
  settingsLoadFailed: [
    "{{product}} couldn't load saved settings. Editing stays locked; try again.",
    '{{product}} 无法加载已保存的设置。编辑已锁定，请重试。',
  ],
  settingsResourceFailed: [
    "{{product}} couldn't load this section's supporting data. Try again.",
    '{{product}} 无法加载此页面的辅助数据，请重试。',
  ],
  retry: ['Try again', '重试'],
  sections: {
    appearance: ['Appearance', '外观'],
    about: ['About', '关于'],
    apiKeys: ['API keys', 'API 密钥'],
    chat: ['Chat', 'Chat 问答'],
  },
  seats: {
    vendor: ['Vendor', '厂家'],
    access: ['Access', '接入方式'],
    vendorTaken: ['Seat {{slot}} already uses {{vendor}}', '{{slot}} 席已使用 {{vendor}}'],
    accessMode: {
      api: ['API key', 'API 密钥'],
    },
  },
  apiKeys: {
    title: ['API keys', 'API 密钥'],
    description: [
      "One key per vendor, encrypted on this Mac. A seat set to API key access reads its vendor's key here.",
      '每家厂家一把密钥，加密保存在本机。设为 API 接入的席位会读取对应厂家的密钥。',
    ],
  },
  appearance: {
    title: ['Appearance', '外观'],
    description: ['Adjust the theme, the language and the font size.', '调整主题、语言和字号。'],
    theme: ['Theme', '主题'],
    themeHint: ['Choose a fixed interface appearance.', '选择固定界面外观。'],
    system: ['System', '跟随系统'],
    light: ['Light', '浅色'],
    dark: ['Dark', '深色'],
    lightPending: ['The light theme is not available yet.', '浅色主题暂不可用。'],
    language: ['Language', '语言'],
    languageHint: [
      'Changes apply immediately. Untranslated Chinese strings fall back to English.',
      '切换立即生效；未翻译中文内容回退为英文。',
    ],
    fontSize: ['Font size', '字号'],
    fontHint: ['Drag to scale the whole app live.', '拖动即时生效，整个 app 一起缩放。'],
    fontReset: ['Double-click the slider to reset to 12.5', '双击滑块复位到 12.5'],
    showPrompts: ['Show prompts', '显示提示词'],
  },
  sendMode: {
    title: ['Default send behaviour', '默认发送行为'],
    hint: [
      'Which option is preselected for every new message. Each message still offers both, and this default never escalates to an interrupt on its own.',
      '新消息默认选中哪一个。每条消息仍然会给出两个选项，这个默认值不会自己升级成打断。',
    ],
    soft: ['Keep going', '继续说'],
    hard: ['Interrupt now', '立即打断'],
    saveFailed: [
      "{{product}} couldn't save the default send behaviour. The previous choice is still active; try again.",
      '{{product}} 无法保存默认发送行为。原选项仍然生效，请重试。',
    ],
  },
  about: {
    title: ['About {{product}}', '关于 {{product}}'],
    description: [
      'View the version and build information for this installed app.',
      '查看当前安装应用的版本与构建信息。',
    ],
    appName: ['Application', '应用'],
    version: ['Version', '版本'],
    build: ['Build', '构建号'],
  },
  modelCatalog: {
    newTag: ['New', '新'],
  },
  chat: {
    title: ['Chat', 'Chat 设置'],
    description: [
      'Which two AIs answer in Chat, and whether it fetches sources from the web.',
      'Chat 用哪两家作答，以及是否联网取来源。',
    ],
    seatsTitle: ['Chat seats', 'Chat 两席'],
    seatsHint: [
      'Quick and Deep each use a pair of seats; the two in a pair must be from different vendors.',
      '快答和深答各用一对席位；同一对里的两家必须来自不同厂家。',
    ],
    seatsDefault: [
      'Not saved yet: these are the default seats. Change anything to save them.',
      '尚未保存：下面是默认两席。改动任一项即保存。',
    ],
    pairQuick: ['Quick', '快答'],
    pairDeep: ['Deep', '深答'],
    pairSingle: ['Single', '单答'],
    singleHint: [
      "Single is answered by this one AI with no cross-check; until you change it, it follows Quick's seat A.",
      '单答只由这一家作答，不做交叉检查；没改过时跟随快答的 A 席。',
    ],
    modelMissing: [
      '{{model}} is no longer in the list {{product}} offers. Your choice is kept as it is; until you pick another, Chat questions run on the first model in the list and the answer says so.',
      '{{model}} 已不在 {{product}} 现在提供的清单里。你的选择不会被自动改掉；在你重新选择之前，Chat 提问会临时改用清单里的第一个型号，并在回答里注明。',
    ],
    modelNewNote: [
      'Models marked New were found with your key and are not yet in the built-in list. New Anthropic and OpenAI models also receive pictures themselves (or the text read from a picture, when the provider refuses it); new models of other vendors receive only the text read from pictures. Their cost is estimated at a high assumed price, usually above the real one.',
      '标着「新」的型号是用你的密钥发现的，还不在内置清单里。Anthropic 和 OpenAI 的新型号也会收到图片本身（服务商拒收时改发从图中读出的文字）；其他厂家的新型号只会收到从图中读出的文字。它们的花费按偏高的假定价格估算，通常高于实际。',
    ],
    organizer: [
      "The organiser is each pair's Claude seat; seat A when a pair has no Claude.",
      '整理席是每一对里的 Claude 席；一对里没有 Claude 时为 A 席。',
    ],
    webTitle: ['Fetch sources from the web', '联网取来源'],
    webHint: [
      '{{product}} retrieves the pages the AIs name in their answers and checks, and any web addresses you write in your question, so citations can be verified. Off means no pages are fetched for questions you ask from then on; follow-ups on a question already under way may still fetch pages, and requests to the AI vendors are sent as usual.',
      '{{product}} 会获取 AI 在回答和检查里列出的网页，以及你在问题里写的网址，用来核对引用。关闭后，此后提出的问题不再获取网页；已在进行的问题，追问时仍可能获取网页，发给 AI 厂家的请求照常发送。',
    ],
    searchTitle: ['Let the AIs search the web themselves', '允许 AI 自己上网搜索'],
    searchHintQuestion: [
      'Claude and GPT seats can use their vendor\'s built-in search with your own key; Kimi and DeepSeek seats cannot search. For each message, the two AIs together plan at most {{quick}} searches in Quick and {{deep}} in Deep; the real number may be slightly higher. It is search only: no files, commands or pages on this Mac. Search terms go to that vendor\'s search service and may hold content of your question or material. Pages found by searching are not retrieved by {{product}}: only addresses the AIs name in their answers and checks, and addresses you write, are retrieved and verified; other citations are labelled "Provided by the model; not retrieved by {{product}}".',
      'Claude 席和 GPT 席可以用你自己的密钥调用厂家自带的搜索；Kimi 席和 DeepSeek 席不能搜索。每条消息两家合计按快答最多 {{quick}} 次、深答最多 {{deep}} 次安排搜索，实际次数可能略多。仅限搜索，不涉及这台 Mac 上的文件、命令或页面。搜索词会发给该厂家的搜索服务，可能含有问题或材料的内容。{{product}} 不会获取搜索到的网页：只有 AI 在回答和检查里列出的网址和你写的网址才会被获取并核对，其他引用会标为「模型提供，宿主未获取」。',
    ],
    searchOffWeb: [
      'While "Fetch sources from the web" is off, this switch has no effect: in questions you ask from then on the AIs do not search and {{product}} fetches no pages. Follow-ups on a question already under way may still search and fetch pages, and requests to the AI vendors are sent as usual.',
      '「联网取来源」关闭时，这个开关不起作用：此后提出的问题，AI 不会搜索，{{product}} 也不会获取网页。已在进行的问题，追问时仍可能搜索和获取网页，发给 AI 厂家的请求照常发送。',
    ],
    noEffort: ['This model has no reasoning effort to choose.', '这个型号没有可选的思考强度。'],
  },
} as const satisfies TextTree
