/** The user's added messages, what they changed, and the versions that they cut short. */
import type { TextTree } from '../text-tree'

/**
 * In interject, keys ending in Single repeat a state in words for one AI, because the plain keys
 * speak of both AIs. Seven states have such a twin; changed, merged and heldClosed have none and
 * their wording names no number of AIs, whereas bothResponded fits a pair only. A new state that
 * mentions both AIs needs a twin too. Counts stand after a colon, as in "claims changed: 1" and
 * "claims changed: 3", so the English needs no plural form. In history.stopped, n = 2 and the
 * phase "Cross-check" give: Version 2 stopped at "Cross-check" when you added this.
 */
export const FOLLOW_UP_TEXTS = {
  changes: {
    none: ['No additions yet', '还没有补充'],
    understanding: ['Understood', '理解'],
    handling: ['Handling', '处理'],
    affected: ['Affected', '影响'],
    affectedCount: ['claims: {{n}}', '{{n}} 条主张'],
  },
  /** What has become of the draft that was read when the user wrote on. */
  sinceRead: {
    finished: ['Finished above:', '上文已写完：'],
    written: ['Written above, not checked by {{reviewer}}:', '上文已写完，未经 {{reviewer}} 核对：'],
    checking: [
      'Wait before you act on the answer above: it is still being checked',
      '先别照上面的回答做：还在核查',
    ],
    unchecked: ['The answer above has not been checked: act with care', '上面的回答没有核查过：照做需谨慎'],
  },
  interject: {
    received: [
      'Received · after this step, both AIs answer this first',
      '已收到 · 这一步结束后，两家先回应这条',
    ],
    responding: ['Received · both AIs are answering this now', '已收到 · 两家正在回应这条'],
    respondingChecksToHistory: [
      'Received · both AIs answer this first (the checks still running finish into history)',
      '已收到 · 两家先回应这条（还在进行的检查完成后记入历史）',
    ],
    interrupt: ['Interrupt now', '立即打断'],
    changed: ['Included this round · claims changed: {{n}}', '已纳入本轮 · {{n}} 条主张有变化'],
    unchanged: ['Included · both AIs answered this', '已纳入 · 两家都已回应'],
    incomplete: [
      'Not yet answered by both AIs: {{seat}} did not respond.',
      '这条还没有得到两家的回应：缺少 {{seat}} 的回应。',
    ],
    merged: ['Folded into the next round with your later addition', '已和你后来的补充一起并入下一轮'],
    view: ['See changes', '查看变化'],
    hide: ['Hide changes', '收起变化'],
    bothResponded: ['Both AIs have answered this addition.', '两家都已回应这条补充。'],
    openFor: ['Still open for {{seat}}', '{{seat}} 还不确定'],
    askedBy: ['{{seat}} asked', '{{seat}} 当时问'],
    userFact: [
      'Conditions you add are used as you gave them; not externally confirmed.',
      '你补充的条件按原样采用，未经外部证实。',
    ],
    handlingBy: ['{{seat}}: {{text}}', '{{seat}}：{{text}}'],
    escalated: [
      'Received · interrupted: the current step is stopping; both AIs answer this next',
      '已收到 · 已打断：正在停下当前这一步，两家接着回应这条',
    ],
    heldStopped: [
      'Received · stopped; when you continue checking or send another message, both AIs answer this first',
      '已收到 · 已停止；继续检查或再发一条消息时，两家先回应这条',
    ],
    heldFailed: [
      'Received · this round did not finish; when you retry or send another message, both AIs answer this first',
      '已收到 · 这一轮没有完成；重试或再发一条消息时，两家先回应这条',
    ],
    heldClosed: [
      'Received · not answered before the app closed; this version cannot continue after a restart, start a new question',
      '已收到 · 应用关闭前没来得及回应；当前版本在重启后不能继续，请新开问题',
    ],
    receivedSingle: ['Received · after this step, this is answered first', '已收到 · 这一步结束后先回应这条'],
    respondingSingle: ['Received · answering this now', '已收到 · 正在回应这条'],
    unchangedSingle: ['Included · answered', '已纳入 · 已回应'],
    incompleteSingle: ['Not answered yet: {{seat}} did not respond.', '这条还没有得到 {{seat}} 的回应。'],
    escalatedSingle: [
      'Received · interrupted: the current step is stopping; this is answered next',
      '已收到 · 已打断：正在停下当前这一步，接着回应这条',
    ],
    heldStoppedSingle: [
      'Received · stopped; when you continue or send another message, this is answered first',
      '已收到 · 已停止；继续或再发一条消息时，先回应这条',
    ],
    heldFailedSingle: [
      'Received · this round did not finish; when you retry or send another message, this is answered first',
      '已收到 · 这一轮没有完成；重试或再发一条消息时，先回应这条',
    ],
  },
  change: {
    before: ['Before', '之前'],
    after: ['After', '之后'],
    why: ['Why', '原因'],
    removed: ['(this claim was dropped)', '（这条主张已撤回）'],
    handling: ['Handling', '处理'],
    userMessage: ['your addition {{n}}', '你的第 {{n}} 条补充'],
  },
  history: {
    stopped: [
      'Version {{n}} stopped at "{{phase}}" when you added this; the finished work is here ›',
      '你补充时，第 {{n}} 版停在「{{phase}}」；已完成的内容在这里 ›',
    ],
    hide: ['Hide version {{n}}', '收起第 {{n}} 版'],
    organized: [
      'The answer to what you had asked before this is here (version {{n}}) ›',
      '你补充之前所问的回答在这里（第 {{n}} 版）›',
    ],
  },
} as const satisfies TextTree
