/** What did not finish: a stopped or failed question, a restart, and the error screen. */
import type { TextTree } from '../text-tree'

/**
 * Each leaf is a pair with English at index 0 and Chinese at index 1, so swapping the two puts the
 * wrong language on screen. Placeholders are named because word order differs: check puts {{rev}}
 * and {{target}} in different sentence shapes. Sibling keys differ by what is known:
 * causeCliTooOld needs {{current}} and {{minimum}}, while causeCliTooOldUnknown needs only
 * {{seat}}; causeQuotaResets adds {{time}} where causeQuota says to wait a minute.
 * restart.degraded covers three of the seven keys in restart.reason, so a reason such as
 * format_newer has no degraded wording. The closing "as const satisfies" checks the shape yet
 * keeps the exact keys and strings in the type.
 */
export const FAILURE_TEXTS = {
  restart: {
    resumeTime: ['Continued for {{s}} s', '续跑 {{s}} 秒'],
    consumptionUnknown: [
      'Application closed before completion; actual consumption is unknown.',
      '应用在完成前关闭，实际消耗未知。',
    ],
    previousIncomplete: ['Before the restart: unfinished.', '重启前：未完成。'],
    appRestarted: [
      'The application restarted. Completed work is retained.',
      '应用已重启，已完成的内容都保留着。',
    ],
    webOff: [
      'Web access was off when this conversation was continued, and stays off in it until the application is restarted. Saved sources remain available locally.',
      '继续这段对话时，联网取来源是关闭的；重启应用之前，这段对话一直不联网。已保存的来源仍可在本机查看。',
    ],
    sourcesMissing: ['Some saved source snapshots are missing.', '保存的来源快照有一部分已丢失。'],
    reason: {
      state_unreadable: [
        'The saved record is incomplete. Start a new question with the original question.',
        '保存记录不完整，请带上原问题新开一题。',
      ],
      materials_missing: [
        'A saved material is missing. Start a new question and add the material again.',
        '材料副本已不在，请新开一题并重新添加材料。',
      ],
      format_newer: [
        'This record was saved by a newer version. It cannot be continued here.',
        '此记录由更新版本保存，当前版本无法继续。',
      ],
      seat_pair_invalid: [
        'The saved seats cannot continue this question. Start a new question.',
        '保存的席位无法继续此题，请新开一题。',
      ],
      dependency_unfrozen: [
        'This saved question cannot yet be continued in this version. Start a new question.',
        '当前版本尚不能继续此保存题目，请新开一题。',
      ],
      storage_unavailable: [
        'The saved record could not be confirmed on disk. Restart the app before continuing.',
        '无法确认记录已可靠保存，请重启应用后再继续。',
      ],
      other_device: [
        'This question is from another of your devices. Here it can only be read; to go on, start a new question.',
        '这个问题来自你的另一台设备，在这里只能查看。想继续，请新开一题。',
      ],
    },
    degraded: {
      state_unreadable: [
        'The saved record is incomplete, so this question cannot be continued. Below is what could still be read; you can start a new question with the original question.',
        '保存记录不完整，无法继续追问。下面是还能读到的内容；可以带上原问题新开一题。',
      ],
      seat_pair_invalid: [
        'The saved seats cannot continue this question. Below is what could still be read; start a new question.',
        '保存的席位无法继续此题，无法继续追问。下面是还能读到的内容；请新开一题。',
      ],
      other_device: [
        'This question is from another of your devices, and its copy is incomplete. Below is what could be read; to go on, start a new question.',
        '这个问题来自你的另一台设备，而且这份副本不完整。下面是能读到的内容；想继续，请新开一题。',
      ],
    },
  },
  stop: {
    brokenOff: ['The reply breaks off here.', '回答写到这里就中断了。'],
    originals: ['Original answers ›', '两家原答 ›'],
    leadDetails: [
      'The answer stands as it was checked; only the details behind it are missing.',
      '答案已检查过，只缺背后的细节。',
    ],
    lead: [
      'Here is the analysis so far, but the cross-check is not finished.',
      '这是目前的分析，但交叉检查尚未完成。',
    ],
    leadReview: [
      'The answer is organised; its final re-check is unfinished.',
      '答案已整理好，终稿复核尚未完成。',
    ],
    leadOrganize: [
      'The cross-check is done, but it has not been organised into one answer.',
      '交叉检查已完成，但还没有整理成一个答案。',
    ],
    leadInterrupted: [
      'The app closed while this question ran; this is what was finished then.',
      '应用关闭时这个问题还在进行；下面是当时已完成的内容。',
    ],
    leadDiskFull: ['This is what was saved before the disk was full.', '下面是磁盘写满之前已保存的内容。'],
    noteDiskFull: [
      'Make some room on the disk, then continue here. Until then nothing more is spent.',
      '请先腾出一些磁盘空间，再在这里继续。在此之前不会再产生花费。',
    ],
    done: ['Done', '已完成'],
    pending: ['Not done', '未完成'],
    none: ['Nothing', '无'],
    view: ['See what is finished ›', '查看已完成的内容 ›'],
    hide: ['Hide what is finished', '收起已完成的内容'],
    continue: ['Continue checking', '继续检查'],
    note: [
      'Nothing was upgraded to Deep. Continue checking uses at most {{s}} s more.',
      '没有升级为深答。「继续检查」最多再用 {{s}} 秒。',
    ],
    noteDeep: [
      'Continue checking uses at most {{s}} s more at the same tier.',
      '「继续检查」会在同一档最多再用 {{s}} 秒。',
    ],
    noteUser: [
      'You stopped it. Continue checking uses at most {{s}} s more.',
      '已按你的要求停止。「继续检查」最多再用 {{s}} 秒。',
    ],
    noteGeneric: [
      'Stopped consuming. Continue checking uses at most {{s}} s more.',
      '已停止，不再消耗额度。「继续检查」最多再用 {{s}} 秒。',
    ],
    partialNote: ['This is unfinished work, not a checked answer.', '这是尚未完成的内容，不是检查过的答案。'],
    seatAnswer: ["{{seat}}'s first answer", '{{seat}} 的初答'],
    checkedBy: ['· checked by {{peer}}', '· 已由 {{peer}} 检查'],
    notCheckedBy: ['· not yet checked by {{peer}}', '· 尚未经 {{peer}} 检查'],
    leadSingle: ['This single answer stopped before it was committed.', '这次单答在定稿前停止了。'],
    continueSingle: ['Continue', '继续'],
    noteSingle: [
      'Nothing was switched to Quick or Deep. Continue uses at most {{s}} s more within Single to finish this version; an answer not yet written is written again.',
      '没有改为快答或深答。「继续」会在单答档内最多再用 {{s}} 秒完成这一版；还没写出的回答会重新写。',
    ],
    items: {
      bothInitial: ['Both first answers', '两家的初答'],
      initial: ["{{seat}}'s first answer", '{{seat}} 的初答'],
      check: ["{{rev}}'s check of {{target}}", '{{rev}} 对 {{target}} 的检查'],
      checkFound: [
        "{{rev}}'s check of {{target}} (to verify: {{n}})",
        '{{rev}} 对 {{target}} 的检查（{{n}} 处需要核对）',
      ],
      decision: ["{{target}}'s decision on {{rev}}'s changes", '{{target}} 对 {{rev}} 所提修改的决定'],
      organize: ['Organising', '整理'],
      review: ['Final re-check', '终稿复核'],
    },
  },
  failure: {
    seatUnavailable: [
      'One AI was not ready (not installed or signed out), so this did not start.',
      '有一家没有就绪（未安装或未登录），这次没有开始。',
    ],
    seatFailed: ["One AI's call did not finish.", '有一家的调用没有完成。'],
    seatCut: ["One AI's reply was too long.", '有一家的回复太长。'],
    seatDeclined: ['One AI declined to answer.', '有一家拒绝作答。'],
    bothFailed: ["Neither AI's call finished.", '两家的调用都没有完成。'],
    appRestarted: ['The app restarted while this question ran.', '应用重启时这个问题还在进行。'],
    internal: ['{{product}} itself failed, so this did not finish.', '{{product}} 自身出错，这次没有完成。'],
    detail: ['Reason code: {{detail}}', '原因代码：{{detail}}'],
    retry: ['Retry', '重试'],
    unchecked: ['· not checked by {{peer}}', '· 未经 {{peer}} 检查'],
    causeCliTooOld: [
      '{{seat}} could not answer: its software is too old (installed {{current}}, needs ≥ {{minimum}}). Switch to another AI to check.',
      '{{seat}} 没能作答：它的软件版本过旧（当前 {{current}}，需要 ≥ {{minimum}}）。请换一家再检查。',
    ],
    causeCliTooOldUnknown: [
      '{{seat}} could not answer: its software is too old. Switch to another AI to check.',
      '{{seat}} 没能作答：它的软件版本过旧。请换一家再检查。',
    ],
    causeQuota: [
      '{{seat}} could not answer: it was sent more than your account there takes at a time (its rate limit). Wait a minute and retry. If that fails again, attach less, raise the limit in your account there, or switch to another AI to check.',
      '{{seat}} 没能作答：短时间内发给它的内容超过了你在它的服务商那里的速率上限。请等一分钟再重试。如果还是不行，请减少附件、到服务商的账户里提高上限，或换一家再检查。',
    ],
    causeQuotaResets: [
      '{{seat}} could not answer: it was sent more than your account there takes at a time (its rate limit). Wait until {{time}} and retry. If that fails again, attach less, raise the limit in your account there, or switch to another AI to check.',
      '{{seat}} 没能作答：短时间内发给它的内容超过了你在它的服务商那里的速率上限。请等到 {{time}} 再重试。如果还是不行，请减少附件、到服务商的账户里提高上限，或换一家再检查。',
    ],
    causeNoCredit: [
      '{{seat}} could not answer: your account there has no credit left, or has reached its spending limit. Top it up or raise the limit, then retry, or switch to another AI to check.',
      '{{seat}} 没能作答：你在它的服务商那里的余额已用完，或到了消费上限。请充值或提高上限后重试，或换一家再检查。',
    ],
    causeContextTooLong: [
      '{{seat}} could not answer: the conversation is longer than its model can take in. Shorten the question or remove some attachments, or start a new conversation, then ask again.',
      '{{seat}} 没能作答：内容超过了它的模型能容纳的长度。请缩短问题或去掉部分附件，或另开一个新对话，然后重新提问。',
    ],
    causeModelUnknown: [
      '{{seat}} could not answer: the model it uses may have been retired or renamed. Choose another model and try again.',
      '{{seat}} 没能作答：它用的模型可能已下线或改了名称。请换一个模型再试。',
    ],
    causeNotVerified: [
      '{{seat}} could not answer: its vendor gives this model only to verified organisations. Verify yours in your account there, or choose another model.',
      '{{seat}} 没能作答：这个模型只提供给通过验证的组织。请到服务商的账户里完成组织验证，或换一个模型。',
    ],
    causeDeclined: [
      '{{seat}} declined to answer this question. Put it differently, or switch to another AI to check.',
      '{{seat}} 拒绝回答这个问题。可以换一种问法，或换一家再检查。',
    ],
    causeCertificate: [
      "{{seat}} could not answer: the secure connection to its provider could not be verified. Check this computer's date and time, and whether a proxy or security program reads encrypted connections, then retry.",
      '{{seat}} 没能作答：无法验证与它的服务商之间的安全连接。请检查电脑的日期和时间，以及是否有代理或安全软件在读取加密连接，然后重试。',
    ],
    causeNetworkChanged: [
      '{{seat}} could not answer: the network dropped or changed just now (for example a Wi-Fi switch, or the Mac waking from sleep). Check that you are online, then use Retry.',
      '{{seat}} 没能作答：网络刚才断开或切换了（比如换了 Wi-Fi，或电脑睡眠后醒来）。请确认已经联网，再点「重试」。',
    ],
    causeStreamInterrupted: [
      '{{seat}} could not finish: the connection broke while it was answering. Check that you are online, then use Retry.',
      '{{seat}} 没能答完：回答写到一半，连接中断了。请确认已经联网，再点「重试」。',
    ],
    causeNoAccess: [
      '{{seat}} could not answer: its provider refused access. Your key may not be allowed to use this model, or the provider may not serve your region or network. Choose another model, or switch to another AI to check.',
      '{{seat}} 没能作答：它的服务商拒绝了访问。可能是你的密钥没有这个模型的权限，或服务商不支持你所在的地区或网络。请换一个模型，或换一家再检查。',
    ],
    causeBadKey: [
      '{{seat}} could not answer: its API key was rejected (invalid or revoked). Open Settings › API keys, enter the key again and ask again, or switch to another AI to check.',
      '{{seat}} 没能作答：它的 API 密钥被拒绝（无效或已撤销）。请到 设置 › API 密钥 重新输入后再提问，或换一家再检查。',
    ],
    causeNoConsent: [
      '{{seat}} could not answer: you have withdrawn your agreement to send it anything. Allow it again in Settings › API keys and retry, or switch to another AI to check.',
      '{{seat}} 没能作答：你已撤回向它发送内容的同意。请到 设置 › API 密钥 重新允许后再试，或换一家再检查。',
    ],
    causeKeyMissing: [
      '{{seat}} could not answer: no API key is saved for it (or the system keychain could not be read). Open Settings › API keys, add the key and ask again, or switch to another AI to check.',
      '{{seat}} 没能作答：还没有保存它的 API 密钥（或系统钥匙串暂时读不出来）。请到 设置 › API 密钥 添加后再提问，或换一家再检查。',
    ],
    causeSignedOut: [
      '{{seat}} could not answer: authentication failed (not signed in, sign-in expired, or an invalid API key). Sign in or check the key and retry, or switch to another AI to check.',
      '{{seat}} 没能作答：鉴权失败（没有登录、登录已失效或 API Key 无效）。请重新登录或检查 Key 后重试，或换一家再检查。',
    ],
    causeTimeout: [
      '{{seat}} could not answer: the call timed out. Retry, or switch to another AI to check.',
      '{{seat}} 没能作答：这次调用超时了。可以重试，或换一家再检查。',
    ],
    causeRefused: [
      '{{seat}} could not answer: its vendor refused this content, and the same vendor would refuse it again. Switch to another AI to check.',
      '{{seat}} 没能作答：它的厂家拒绝处理这段内容，同一家重试也会被拒。请换一家再检查。',
    ],
    causeSearchLimit: [
      '{{seat}} searched the web more times than allowed, so its round was stopped; the sources already fetched are kept. Switch to another AI to check.',
      '{{seat}} 这一轮联网搜索的次数超过了上限，被中止了；已抓到的来源都保留着。请换一家再检查。',
    ],
    causeFailed: [
      '{{seat}} could not answer: the call did not finish. Retry, or switch to another AI to check.',
      '{{seat}} 没能作答：这次调用没有完成。可以重试，或换一家再检查。',
    ],
    causeUnreachable: [
      '{{seat}} could not answer: it could not reach its provider (network, DNS or proxy). Check the connection and retry, or switch to another AI to check.',
      '{{seat}} 没能作答：连不上它的服务商（网络、DNS 或代理问题）。检查网络后重试，或换一家再检查。',
    ],
    causeVendorTrouble: [
      '{{seat}} could not answer: its provider is overloaded or has a fault right now. Retry in a few minutes, or switch to another AI to check.',
      '{{seat}} 没能作答：它的服务商现在过载或出了故障。请过几分钟再重试，或换一家再检查。',
    ],
    causeEmptyReply: ['{{seat}} returned an empty reply.', '{{seat}}返回了空回复。'],
    causeNonJsonReply: ['{{seat}} returned a reply that was not JSON.', '{{seat}}返回的回复不是 JSON。'],
    causeCutReply: [
      "{{seat}}'s reply was cut off at the greatest length of a reply. Ask for less at once, or switch to another AI to check.",
      '{{seat}} 的回复到了长度上限，被截断了。请缩小问题的范围，或换一家再检查。',
    ],
    causeInvalidReply: [
      '{{seat}} could not answer: its reply was not in a usable format. Retry, or switch to another AI to check.',
      '{{seat}} 没能作答：它的回复格式无效，没法使用。可以重试，或换一家再检查。',
    ],
  },
} as const satisfies TextTree

/**
 * These strings form their own flat tree, apart from FAILURE_TEXTS, and title is the only one that
 * needs a value, {{product}}; the others read complete as they stand. The body tells the user to
 * reload, and the reload label repeats that verb in both languages, so a change to one needs the
 * same change in the other. The diagnostic label announces original text, which tells a reader of
 * either language that what it introduces is not translated. The unknown entry gives wording for
 * an error that has no message of its own to show.
 */
export const ERROR_SCREEN_TEXTS = {
  diagnostic: ['Renderer feedback (original text)', '界面渲染反馈（原文）'],
  title: ['{{product}} could not render this screen', '{{product}} 无法渲染此页面'],
  body: [
    'An unexpected renderer error occurred. Reload the app to recover.',
    '渲染器发生意外错误。请重新加载应用以恢复。',
  ],
  unknown: ['Unknown renderer error', '未知渲染错误'],
  reload: ['Reload', '重新加载'],
} as const satisfies TextTree
