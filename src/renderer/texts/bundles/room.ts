/** The room around an answer: top bar, composer, question list, refused actions, and the joining words. */
import type { TextTree } from '../text-tree'

/**
 * Each leaf is an [English, Chinese] pair, and `as const satisfies TextTree` checks the shape
 * while keeping the literal types. Placeholders such as {{reason}} must stay spelled alike in both
 * halves. The joining words carry their own spacing: `comma` and `joiner` look equal in English
 * but differ in Chinese (，against 、), so they cannot be merged. A `refusal` wrapper takes a
 * `reason` text: `stop` with `stopNotRunning` reads "Could not stop: this round is finishing or
 * has ended…", which is why those reasons start in lower case. `alreadyInterrupted` and
 * `consentGiven` are capitalised full sentences that read on their own.
 */
export const ROOM_TEXTS = {
  newQuestion: ['New question', '新问题'],
  empty: [
    'Ask a question: both AIs answer on their own, then check each other.',
    '提一个问题：两家 AI 先各自作答，再互相检查。',
  ],
  emptySingle: [
    'Ask a question: one AI answers; there is no cross-check.',
    '提一个问题：由一家 AI 作答，不做交叉检查。',
  ],
  dot: [' · ', ' · '],
  colon: [': ', '：'],
  comma: [', ', '，'],
  semicolon: ['; ', '；'],
  joiner: [', ', '、'],
  mode: {
    label: ['Mode', '模式'],
    chat: ['Chat', 'Chat'],
  },
  list: {
    title: ['Questions', '问题'],
    empty: ['No questions yet', '还没有问题'],
    noHits: ['No questions match', '没有匹配的问题'],
    search: ['Search questions', '搜索问题'],
    deleteTitle: ['Delete question', '删除问题'],
    deleteConfirm: [
      'Delete “{{title}}”? The question, every version of its answer and the copies of its material are deleted for good. With iCloud sync on, the conversation is also deleted on your other devices.',
      '删除「{{title}}」？这个问题、它的各版答案和材料副本都会被永久删除。开启 iCloud 同步时，你其他设备上的这条对话也会被删除。',
    ],
    deleteRunning: [
      'This question is still running; deleting stops it first.',
      '这个问题还在进行，删除会先停下它。',
    ],
  },
  tier: {
    label: ['Tier', '档位'],
    quick: ['Quick', '快答'],
    deep: ['Deep', '深答'],
    single: ['Single', '单答'],
    locked: [
      'This question runs as {{tier}}; a change applies from the next question',
      '本题按{{tier}}进行；改档从下一个问题生效',
    ],
  },
  seats: {
    menuTitle: ['Seats (must be from different vendors)', '席位（须来自不同厂家）'],
    pair: ['{{a}} + {{b}}', '{{a}} ＋ {{b}}'],
    plus: [' + ', ' ＋ '],
    more: [' ›', ' ›'],
    organizer: ['Organiser', '整理席'],
    organizerByTier: [
      "Each pair's organiser (its Claude seat if it has one, otherwise the first-listed seat): Quick {{quick}} · Deep {{deep}}",
      '每一对的整理席（有 Claude 席时为 Claude 席，否则为排在前面的一席）：快答 {{quick}} · 深答 {{deep}}',
    ],
    firstToAnswer: ['First to answer', '先答完的一家'],
    edit: ['Change in Settings ›', '到设置里修改 ›'],
  },
  composer: {
    label: ['Question', '问题'],
    note: [
      'Chat does not modify your files; with web on it only reads pages to check sources.',
      'Chat 不会修改你的文件；联网时只读取网页，用来核对来源。',
    ],
    materials: ['Material', '材料'],
    materialsHint: [
      'Add material: text, code, HTML, PDF, Word, Excel, PowerPoint, images or ZIP — up to {{max}} files, {{mb}} MB each',
      '添加材料：文本、代码、HTML、PDF、Word、Excel、PowerPoint、图片或 ZIP，最多 {{max}} 个文件，每个不超过 {{mb}} MB',
    ],
    remove: ['Remove', '移除'],
    removeMaterial: ['Remove {{name}}', '移除 {{name}}'],
    plus: ['+', '+'],
    send: ['Send', '发送'],
    blocked: {
      reading: ['A file is still being read', '有文件还在读取'],
      rejected: ['First remove the files that were not taken', '请先移除未能添加的文件'],
    },
    stop: ['Stop', '停止'],
    closedNote: [
      'This question ran before the app restarted; this version cannot continue or follow up an earlier question after a restart.',
      '这个问题在应用重启前运行；当前版本在重启后不能继续或追问之前的问题。',
    ],
    otherDeviceNote: [
      'A question from another device can only be read here. Its follow-ups are asked where it was asked.',
      '来自另一台设备的问题在这里只能查看；请在提问的那台设备上追问。',
    ],
    newQuestion: ['New question', '新问题'],
    placeholder: {
      idle: ['Ask a question, or drop in material…', '提一个问题，或拖入材料…'],
      running: ['Add or correct anything; both AIs answer you first…', '随时补充或更正，两家会先回应你…'],
      runningSingle: ['Add or correct anything; it answers you first…', '随时补充或更正，它会先回应你…'],
      done: ['Ask a follow-up or add a condition…', '继续追问，或补充一个条件…'],
      closed: [
        'This question is read only; start a new question to go on…',
        '这个问题只能查看；想继续，请新开一个问题…',
      ],
    },
  },
  seatSwitch: {
    hint: [
      "Another vendor takes over this seat: only what this seat still owes is redone, the other seat's work is kept, and the two seats still cannot be one vendor.",
      '由另一家接替这一席：只重做这一席还没完成的部分，另一席的成果保留；两席仍不能是同一厂家。',
    ],
    running: ['This question is still running; switch once it stops.', '这个问题还在进行，停下后才能换席。'],
    notFailed: [
      'This seat did not fail in the current version; no switch is needed.',
      '这一席在当前版本里没有失败，不需要换席。',
    ],
    notResumed: ['Switched, but nothing was left to resume.', '已换席，但没有需要继续的部分。'],
  },
  refusal: {
    ask: ['The question did not start: {{reason}}', '问题没有开始：{{reason}}'],
    interject: ['This message was not sent: {{reason}}', '这条补充没有发出：{{reason}}'],
    stop: ['Could not stop: {{reason}}', '没能停止：{{reason}}'],
    continueCheck: ['Could not continue checking: {{reason}}', '没能继续检查：{{reason}}'],
    interruptNow: ['Could not interrupt: {{reason}}', '没能立即打断：{{reason}}'],
    switchSeat: ['Could not switch the seat: {{reason}}', '没能换席：{{reason}}'],
    reason: {
      notResumable: [
        'this question ran before the app restarted and cannot be continued or followed up; start a new question.',
        '这个问题在应用重启前运行，不能再继续或追问；请新开问题。',
      ],
      unknown: [
        'this question no longer exists; it may have been deleted.',
        '找不到这个问题，它可能已被删除。',
      ],
      notSaved: [
        'it could not be saved on this computer (the disk may be full or the chat folder is not writable). Your text and attachments are still here; fix that, then send again.',
        '没能保存到这台电脑（磁盘可能已满，或 Chat 文件夹不可写）。你的文字和附件都还在，处理好后再发送。',
      ],
      notSavedYet: [
        'it cannot be saved on this computer yet (the disk may be full). Make some room, then try again.',
        '还没法保存到这台电脑（磁盘可能已满）。请腾出一些空间后再试。',
      ],
      seatModelUnknown: [
        'a seat has no model to run (its engine reports none); choose one in Settings › Chat.',
        '有一席没有可用的模型（它的引擎没有报告任何模型）；请在设置 › Chat 里为它选一个模型。',
      ],
      stopNotRunning: [
        'this round is finishing or has ended; nothing is left to stop.',
        '这一轮已在收尾或已经结束，没有可停止的调用。',
      ],
      interruptNotRunning: [
        'this round has ended; nothing is left to interrupt.',
        '这一轮已经结束，没有可打断的调用。',
      ],
      noPendingInterjection: [
        'your message is already being answered; there is nothing to interrupt.',
        '你的补充已经开始处理，不需要再打断。',
      ],
      alreadyInterrupted: [
        'Already interrupted: both AIs are stopping the current step and will answer your message next.',
        '已经立即打断过了：两家正在停下当前这一步，马上回应这条补充。',
      ],
      consentGiven: [
        'Your consent is saved. Nothing has been sent yet, so please send it again.',
        '已记下你的同意。刚才的内容还没有发出，请再发送一次。',
      ],
      checkRunning: ['this question is still running.', '这个问题还在进行，不需要继续检查。'],
      checkCommitted: ['this question already has its answer.', '这个问题已经有答案，不需要继续检查。'],
      nothingToContinue: ['nothing is left to check.', '没有需要继续检查的部分。'],
    },
  },
} as const satisfies TextTree
