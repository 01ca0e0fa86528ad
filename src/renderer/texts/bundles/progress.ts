// biome-ignore-all lint/suspicious/noTemplateCurlyInString: a dollar sign before a placeholder
/** An answer on its way: stages, seats, the preliminary answer, drafts, limits and waits. */
import type { TextTree } from '../text-tree'

/**
 * A dollar sign before a placeholder is literal text, so the value comes without one: spent 3
 * gives "$3". Keep these strings in plain quotes, because backticks would turn the sign and brace
 * into code. spendUsed has no sign, so its value brings its own. spendHoldReplaced and
 * spendHoldTogether are subject phrases for the {{seat}} slot of the spendHold sentences, hence
 * their closing English comma. seat.state.toVerify wraps another state: "Checked B's claims (4)"
 * with k = 2 becomes "Checked B's claims (4): to verify 2". The stream keys ending in Deep drop
 * the remark about not upgrading to Deep, which would make no sense there.
 */
export const PROGRESS_TEXTS = {
  answer: {
    target: ['Target {{s}} s', '目标 {{s}} 秒'],
    elapsed: ['{{s}} s', '{{s}} 秒'],
    elapsedTier: ['{{s}} s · {{tier}}', '{{s}} 秒 · {{tier}}'],
    windowNumber: ['window {{k}}', '第 {{k}} 个时段'],
    windowsTotal: ['{{s}} s in total · window {{k}}', '共 {{s}} 秒 · 第 {{k}} 个时段'],
    windowsTotalAtLeast: ['At least {{s}} s in total · window {{k}}', '累计至少 {{s}} 秒 · 第 {{k}} 个时段'],
    backToBack: [
      "Both answer independently: neither sees the other's answer this round.",
      '两家各自独立作答：这一轮互相看不到对方的回答。',
    ],
    snapshot: ['Both received the same question: {{parts}}', '两家收到同一个问题：{{parts}}'],
    next: ['Next: {{steps}}', '接下来：{{steps}}'],
    partOfVersion: ['{{part}}, version {{n}}', '{{part}}，第 {{n}} 版'],
    title: {
      answering: ['Answering', '正在作答'],
      preliminary: ['Preliminary answer', '初步回答'],
      checking: ['Cross-checking', '交叉检查中'],
      organizing: ['Organising the answer', '正在整理答案'],
      final: ['Answer', '答案'],
      finalVersion: ['Answer · version {{n}}', '答案 · 第 {{n}} 版'],
      stopped: ['Cross-check not finished', '交叉检查尚未完成'],
      organizeUnfinished: ['Not yet organised into one answer', '整理尚未完成'],
      reviewUnfinished: ['Final re-check not finished', '终稿复核尚未完成'],
      detailsUnfinished: ['Details not arranged yet', '细节尚未整理'],
      oneSeat: ['Only one AI answered; no cross-check', '只有一家作答，没有交叉检查'],
      oneSeatChecked: ['Only one AI answered; the other checked it', '只有一家作答，另一家检查了这份回答'],
      noAnswer: ['No answer this time', '这次没有得到答案'],
      interrupted: ['This question was unfinished when the app closed', '应用关闭时这个问题还没完成'],
      diskFull: ['The disk is full, so this question has stopped', '磁盘已满，这个问题停下了'],
      singleStopped: ['Single answer not finished', '单答尚未完成'],
    },
    parts: {
      question: ['your words as written', '你的原话'],
      noMaterials: ['no attachments', '没有附件'],
      materials: ['material: {{n}}', '{{n}} 份材料'],
      webOn: ['web sources on', '联网取来源已开启'],
      webOff: ['web sources off', '联网取来源已关闭'],
    },
  },
  run: {
    decided: ['All is decided; the answer is being put together', '都已定下，正在整理答案'],
    arranging: ['The answer stands; its details are still being arranged', '答案已定，细节还在整理'],
    secondThoughts: [
      'The two do not agree yet; each is thinking again',
      '两家说法还不一致，正在各自重新考虑',
    ],
    lastWords: [
      'Both suggest additions; each has the last word on those to its own reply',
      '两家都提出了补充，各自决定是否采用',
    ],
    thinking: ['{{author}} is still thinking it over', '{{author}} 还在重新考虑'],
    lastWord: [
      '{{reviewer}} suggests changes; {{author}} has the last word on them',
      '{{reviewer}} 提出了修改，由 {{author}} 决定是否采用',
    ],
    merging: [
      'Preliminary answer; the full one is being written from both',
      '初步回答；正在把两家的内容写成完整答案',
    ],
    reviewing: [
      'Preliminary answer; the full one is written and being checked',
      '初步回答；完整答案已写好，正在复核',
    ],
    rechecking: [
      'The full answer is written; its final re-check goes on',
      '完整答案已写好，终稿复核还在继续',
    ],
    work: ['What was done so far ›', '目前为止的过程 ›'],
  },
  phase: {
    initial: ['First answers', '初答'],
    respond: ['Answering your addition', '回应补充'],
    crossCheck: ['Cross-check', '交叉检查'],
    organize: ['Organise', '整理'],
    review: ['Final re-check', '终稿复核'],
    revise: ['Revise', '修订'],
    evidence: ['Further evidence', '补证'],
  },
  prelim: {
    label: ['Preliminary answer; cross-check not finished.', '初步回答，交叉检查尚未完成。'],
    labelChecked: [
      'Preliminary answer; the cross-check is done and the answer is being organised.',
      '初步回答；交叉检查已完成，正在整理答案。',
    ],
    labelBefore: ['Preliminary answer (before the cross-check)', '初步回答（交叉检查之前）'],
    from: ["From {{seat}}'s first answer.", '来自 {{seat}} 的初答。'],
    challenged: [' (challenged)', '（受到质疑）'],
    conclusionUnchecked: [
      'The preliminary conclusion was not checked by the other AI',
      '初步结论未经另一家 AI 检查',
    ],
    web: [
      'Web sources: {{seat}} proposed {{n}}, retrieved {{fetched}}, {{pending}} in progress.',
      '网页来源：{{seat}} 提出 {{n}} 个，已获取 {{fetched}} 个，{{pending}} 个正在获取。',
    ],
    webFailed: [' {{n}} could not be retrieved.', '{{n}} 个未能获取。'],
    second: {
      same: [
        'Both have checked each other: every key claim was explicitly supported by the other.',
        '两家已互相检查：每条关键主张都得到对方明确支持。',
      ],
      diff: [
        'The cross-check found a disagreement on a key claim.',
        '交叉检查发现，两家在一条关键主张上有分歧。',
      ],
      sameButConclusion: [
        "Both have checked each other: every key claim was explicitly supported; the other side found a problem with {{seats}}'s first conclusion.",
        '两家已互相检查：每条关键主张都得到明确支持；但对方认为 {{seats}} 的初答结论有问题。',
      ],
    },
  },
  seat: {
    state: {
      waiting: ['Waiting to start', '等待开始'],
      answering: ['Answering independently', '独立作答中'],
      answered: ['First answer given', '已给出初答'],
      checking: ["Checking {{peer}}'s claims ({{n}})", '正在检查 {{peer}} 的 {{n}} 条主张'],
      searching: ['Looking for further evidence', '正在寻找更多依据'],
      confirming: ['Going over a correction', '正在核对一处更正'],
      checkingAnswer: ["Checking {{peer}}'s answer", '正在检查 {{peer}} 的回答'],
      checked: ["Checked {{peer}}'s claims ({{n}})", '查完 {{peer}} 的 {{n}} 条主张'],
      checkedWithConclusion: [
        "Checked {{peer}}'s claims ({{n}}) and conclusion",
        '查完 {{peer}} 的 {{n}} 条主张和结论',
      ],
      checkedAnswer: ["Checked {{peer}}'s answer", '查完 {{peer}} 的回答'],
      toVerify: ['{{text}}: to verify {{k}}', '{{text}}：{{k}} 处需要核对'],
      checkedNothing: ["Took no position on {{peer}}'s claims", '对 {{peer}} 的主张没有表态'],
      organizing: ['Organising', '正在整理'],
      organized: ['Organised', '已整理'],
      reviewing: ['Re-checking this full text', '正在复核这一版全文'],
      reviewed: ['Re-check handed in', '复核已交回'],
      failed: ['This step did not finish', '这一步没有完成'],
      stopped: ['Stopped', '已停止'],
    },
  },
  finding: {
    head: ['Something to verify: {{summary}}', '一处需要核对：{{summary}}'],
    by: ["{{seat}} on {{peer}}'s first answer: {{reason}}", '{{seat}} 对 {{peer}} 初答的意见：{{reason}}'],
    none: ['Neither found a substantive problem.', '两家都没有发现实质问题。'],
    counterCheck: [
      'Both first answers state the same conclusion word for word; running a brief counter-check.',
      '两家初答的结论一字不差，正在做简短的反向核查。',
    ],
    premise: [
      'A correction of what the question takes for granted: {{reason}}',
      '对问题前提的更正：{{reason}}',
    ],
    issue: {
      calculation: ['A calculation to verify', '一处计算需要核对'],
      fact: ['A fact to verify', '一处事实需要核对'],
      premise: ['A premise to verify', '一处前提需要核对'],
      missingCondition: ['A missing condition', '缺少一个成立条件'],
      scope: ['A scope to verify', '一处适用范围需要核对'],
      evidence: ['Evidence to verify', '一处依据不足'],
      other: ['Something to verify', '发现一处需要核对'],
    },
  },
  stream: {
    longer: ['Taking longer than usual — still going', '比平时慢一些，仍在进行'],
    rateLimitWait: [
      'The provider is rate-limiting; retrying in about {{n}} seconds.',
      '服务商正在限流，约 {{n}} 秒后自动重试。',
    ],
    rateLimitWait_one: [
      'The provider is rate-limiting; retrying in about {{n}} second.',
      '服务商正在限流，约 {{n}} 秒后自动重试。',
    ],
    rateLimitWait_other: [
      'The provider is rate-limiting; retrying in about {{n}} seconds.',
      '服务商正在限流，约 {{n}} 秒后自动重试。',
    ],
    revisedChecked: ['Checked · the organiser changed {{n}}', '已检查 · 整理席改了 {{n}} 处'],
    revisedOpen: [
      'The organiser changed {{n}} · final not checked or with reservations',
      '整理席改了 {{n}} 处 · 终稿未复核或有保留意见',
    ],
    switched: [
      "Now {{seat}}'s conclusion (after {{reviewer}}'s check)",
      '现在是 {{seat}} 的结论（经 {{reviewer}} 检查）',
    ],
    hide: ['Hide revision marks', '隐藏修订标记'],
    show: ['Show revision marks', '显示修订标记'],
    rewrote: ['rewritten by {{seat}}', '{{seat}} 改写'],
    added: ['added by {{seat}}', '{{seat}} 新增'],
    removed: ['removed by {{seat}}', '{{seat}} 删除'],
    cap: [
      'Reached the {{tier}} limit of {{limit}} and stopped consuming; nothing was upgraded to Deep. Continue checking opens one more {{tier}} window of at most {{limit}}.',
      '已到{{tier}}的时限 {{limit}}，现已停止，不再消耗额度，也没有升级为深答。「继续检查」会再开一个{{tier}}时段，最长 {{limit}}。',
    ],
    user: [
      'You stopped it; nothing was upgraded to Deep. Continue checking opens one more {{tier}} window of at most {{limit}}.',
      '已按你的要求停止，没有升级为深答。「继续检查」会再开一个{{tier}}时段，最长 {{limit}}。',
    ],
    generic: [
      'Stopped consuming; nothing was upgraded to Deep. Continue checking opens one more {{tier}} window of at most {{limit}}.',
      '已停止，不再消耗额度，也没有升级为深答。「继续检查」会再开一个{{tier}}时段，最长 {{limit}}。',
    ],
    capDeep: [
      'Reached the {{tier}} limit of {{limit}} and stopped consuming. Continue checking opens one more window at the same tier, of at most {{limit}}.',
      '已到{{tier}}的时限 {{limit}}，现已停止，不再消耗额度。「继续检查」会在同一档再开一个时段，最长 {{limit}}。',
    ],
    userDeep: [
      'You stopped it. Continue checking opens one more window at the same tier, of at most {{limit}}.',
      '已按你的要求停止。「继续检查」会在同一档再开一个时段，最长 {{limit}}。',
    ],
    genericDeep: [
      'Stopped consuming. Continue checking opens one more window at the same tier, of at most {{limit}}.',
      '已停止，不再消耗额度。「继续检查」会在同一档再开一个时段，最长 {{limit}}。',
    ],
    spend: [
      "One seat reached this question's spend limit and consumption stopped. Continue checking allows one more allowance of the same size and opens one more window of at most {{limit}}.",
      '有一席已达到本题的花费上限，现已停止，不再消耗额度。「继续检查」会再给一份同样的额度，并再开一个时段，最长 {{limit}}。',
    ],
    spendUsed: [
      'Spent so far on this question: {{spent}}; about {{tokens}} output tokens in all.',
      '本题至今的花费：{{spent}}；输出共约 {{tokens}} token。',
    ],
    spendHold: [
      'You have reached the spend line you set, and this question is paused: {{seat}} has used about ${{spent}} on this question, estimated at list price; the line is ${{cap}}.',
      '已到你设置的花费线，本题已暂停：{{seat}} 在本题上按公开价目估算约花了 ${{spent}}，线是 ${{cap}}。',
    ],
    spendHoldAtMost: [
      'You have reached the spend line you set, and this question is paused: {{seat}} has used at most ${{spent}} on this question, estimated at list price; the line is ${{cap}}.',
      '已到你设置的花费线，本题已暂停：{{seat}} 在本题上按公开价目估算最多花了 ${{spent}}，线是 ${{cap}}。',
    ],
    spendHoldCeiling: [
      'You have reached the spend line you set, and this question is paused: {{seat}} is counted at ${{spent}} on this question; the line is ${{cap}}. No price is known for this model, so it is counted as dearer than every listed one. The real cost is most likely far less.',
      '已到你设置的花费线，本题已暂停：{{seat}} 在本题上按 ${{spent}} 计算，线是 ${{cap}}。这个型号没有已知价格，所以按比所有已列型号都贵来计算；实际花费很可能低得多。',
    ],
    spendHoldReplaced: ['{{earlier}}, whose place {{seat}} has taken,', '{{earlier}}（现已换成 {{seat}}）'],
    spendHoldTogether: [
      '{{seat}}, together with {{earlier}} before it,',
      '{{seat}}（连同之前的 {{earlier}}）',
    ],
    spendHoldAsk: [
      'Press Continue to allow it up to ${{next}} and go on; otherwise it stays here and everything done so far is kept.',
      '点「继续」会接着做，并允许它最多花到 ${{next}}；否则就停在这里，已完成的内容都会保留。',
    ],
    spendHoldContinue: ['Continue', '继续'],
    spendHoldWrapUp: ['Wrap up with what it has', '用现有内容收尾'],
    spendHoldWrapUpAsk: [
      'To spend no more: Wrap up with what it has lays out a result from what is already done. It asks no seat and spends nothing more.',
      '如果不想再花钱，可以点「用现有内容收尾」：它会把已完成的部分汇总成结果，不再调用任何一席，也不再产生花费。',
    ],
    spendHoldUnavailable: [
      '{{seat}} runs on an API key, but {{product}} cannot work out reliably what it has spent on this question (the model has no listed price, or no cost was reported), so it cannot be checked against the ${{cap}} line you set. A higher line does not fill in a missing price.',
      '{{seat}} 使用 API 密钥，但无法可靠算出它在本题上的花费（该模型没有公开价目，或没有报告费用），所以没法对照你设置的 ${{cap}} 花费线。调高花费线也补不上缺失的价格。',
    ],
    spendHoldUnavailableNext: [
      'This cannot be continued or wrapped up from here. To get an answer, choose another seat or model and ask the question again; what was done so far stays on this page.',
      '这里无法继续，也无法收尾。想得到答案，请换一席或换一个模型后重新提问；已完成的内容仍留在本页。',
    ],
    spendHoldWrapUpFailed: ['Could not wrap up. Try again.', '没能收尾，请重试。'],
    wrapUpCommitted: ['This question already has its result.', '这个问题已经有结果了。'],
    wrapUpRunning: [
      'This question is running, so it cannot be wrapped up now.',
      '这个问题还在进行，现在不能收尾。',
    ],
    wrapUpNotWaiting: [
      'This question is not waiting for your spend decision, so there is nothing to wrap up.',
      '这个问题没有因花费而暂停，不需要收尾。',
    ],
    wrapUpGone: ['This question is gone.', '这个问题已不存在。'],
    usedOfCap: ["Used {{s}} s of this window's {{cap}} limit", '已用 {{s}} 秒，本时段上限 {{cap}}'],
    minutes: ['{{n}} min', '{{n}} 分钟'],
    seconds: ['{{n}} s', '{{n}} 秒'],
  },
  auto: {
    line: [
      'Continuing automatically (attempt {{n}}) · what changed: {{changed}} · spent {{spent}} · press Stop at any time',
      '正在自动继续（第 {{n}} 次） · 调整：{{changed}} · 花费：{{spent}} · 可随时点「停止」',
    ],
    lineSame: [
      'Continuing automatically (attempt {{n}}) · spent {{spent}} · press Stop at any time',
      '正在自动继续（第 {{n}} 次） · 花费：{{spent}} · 可随时点「停止」',
    ],
    spent: ['about ${{usd}}', '约 ${{usd}}'],
    spentNone: ['no dollar reading', '金额未知'],
    fuseHeld: [
      'It was not continued automatically after the restart: this question has just been resumed automatically several times already (a fuse that guards against a crash loop). Press Continue checking to go on.',
      '重启后没有自动继续：这个问题刚刚已自动恢复过多次（这是防止反复崩溃的保护）。点「继续检查」可接着做。',
    ],
    wait: {
      network: [
        'You are offline. It will continue automatically when you are back online (waiting {{elapsed}}). Progress is saved; nothing is spent while waiting. Press Stop at any time.',
        '已断网，联网后会自动继续（已等待 {{elapsed}}）。进度已保存，等待期间不消耗额度。点「停止」可随时中断。',
      ],
      vendor: [
        "{{seat}}'s provider cannot be reached right now (waiting {{elapsed}}). Progress is saved; it will try again every so often, and nothing is spent while waiting. Press Stop at any time.",
        '{{seat}} 的服务商暂时连不上（已等待 {{elapsed}}），进度已保存；会每隔一会儿自动重试，等待期间不消耗额度。点「停止」可随时中断。',
      ],
      auth: [
        "{{seat}}'s API key was not accepted. Enter it again under Settings › API keys. Progress is saved and nothing is spent while waiting; you can also press Stop.",
        '{{seat}} 的 API 密钥未被接受，请到「设置 › API 密钥」重新填写。进度已保存，等待期间不消耗额度；也可以点「停止」。',
      ],
      quota: [
        '{{seat}} is out of quota; it should be back {{time}}. Progress is saved and it will continue automatically then; you can also press Stop.',
        '{{seat}} 的额度用完了，预计 {{time}} 恢复。进度已保存，恢复后会自动继续；也可以点「停止」。',
      ],
      quotaUnknown: [
        '{{seat}} is out of quota (when it comes back is not known). Progress is saved and it will continue automatically once the quota is back; you can also press Stop.',
        '{{seat}} 的额度用完了（恢复时间未知）。进度已保存，额度恢复后会自动继续；也可以点「停止」。',
      ],
      quotaBoth: [
        'Both AIs are out of quota; the first is back {{time}}. Progress is saved and it will continue automatically then; you can also press Stop.',
        '两家的额度都用完了，最早 {{time}} 恢复。进度已保存，恢复后会自动继续；也可以点「停止」。',
      ],
      quotaBothUnknown: [
        'Both AIs are out of quota (when they come back is not known). Progress is saved and it will continue automatically once a quota is back; you can also press Stop.',
        '两家的额度都用完了（恢复时间未知）。进度已保存，额度恢复后会自动继续；也可以点「停止」。',
      ],
      quotaTopUp: [
        "{{seat}}'s quota may be used up, or it is being rate-limited, and when it will answer again is not known. Progress is saved; it asks again every so often and continues automatically once {{seat}} answers; you can also press Stop.",
        '{{seat}} 的额度可能已用完，或被限流了，什么时候能再回答还不知道。进度已保存，会隔一段时间再试，{{seat}} 能回答后自动继续；也可以点「停止」。',
      ],
      hoursMinutes: ['{{h}} h {{m}} min', '{{h}} 小时 {{m}} 分钟'],
    },
    changed: {
      shorter_reasoning: ['shorter reasoning', '缩短思考'],
      no_new_search: ['no new web search', '不再重新联网'],
      fewer_points: ['fewer points', '精简要点'],
      shortest_reply: ['the shortest reply', '只给最短回复'],
    },
  },
} as const satisfies TextTree
