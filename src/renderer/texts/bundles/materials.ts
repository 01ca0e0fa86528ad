/** Attached files: why one was refused, and how much of it each seat saw. A note brings its own leading blank. */
import type { TextTree } from '../text-tree'

/**
 * Some entries are fragments built into others. With shareSeen at 40 and shareTiny at 500
 * characters, cutPairShares reads "A saw the first 40%; B saw under 1%, about the first 500
 * characters"; its semicolon keeps the shares apart, since shareTiny contains a comma. amountWan
 * needs two values for one amount: 25,000 characters is chars 25,000 in English but wan 2.5 in
 * Chinese, which counts in ten-thousands. The blanks around the Chinese PDF label space it inside
 * docPicturesPartial, so trimming them joins the words. reason.elsewhere rewords the three reasons
 * whose main text names macOS or a Mac; keep each pair's advice in step.
 */
export const MATERIAL_TEXTS = {
  material: {
    line: ['Material: ', '材料：'],
    dropNotFile: [
      'Only files can be dropped here; paste text or links into the box.',
      '这里只能拖入文件；文字或链接请粘贴到输入框。',
    ],
    rejected: ['Not taken: {{reason}}', '未能添加：{{reason}}'],
    rejectedNamed: ['{{name}} (not taken: {{reason}})', '{{name}}（未能添加：{{reason}}）'],
    truncated: ['the AIs see only the first part', '两家 AI 只看到前面一部分'],
    truncatedSingle: ['only the first part was read', '只读了前面一部分'],
    partialTag: [' (partly readable)', '（部分可读）'],
    limitedExtraction: ['Reading limits and unread parts', '读取限制与未读部分'],
    sizeUnknown: ['unknown size', '大小未知'],
    cutPair: [
      ' (too long: {{a}} saw the first {{aPct}}%, {{b}} the first {{bPct}}%)',
      '（太长：{{a}} 看到前 {{aPct}}%，{{b}} 看到前 {{bPct}}%）',
    ],
    cutSingle: [' (too long: the AI saw the first {{pct}}%)', '（太长：AI 看到前 {{pct}}%）'],
    cutSingleTiny: [
      ' (too long: the AI saw under 1%, about the first {{amount}})',
      '（太长：AI 看到的不足 1%，开头约 {{amount}}）',
    ],
    cutSingleAmount: [
      ' (too long: the AI saw about the first {{amount}})',
      '（太长：AI 看到开头约 {{amount}}）',
    ],
    cutPairShares: [
      ' (too long: {{a}} saw {{aShare}}; {{b}} saw {{bShare}})',
      '（太长：{{a}} 看到{{aShare}}；{{b}} 看到{{bShare}}）',
    ],
    shareSeen: ['the first {{pct}}%', '前 {{pct}}%'],
    shareTiny: ['under 1%, about the first {{amount}}', '不足 1%，开头约 {{amount}}'],
    shareAmount: ['about the first {{amount}}', '开头约 {{amount}}'],
    amountWan: ['{{chars}} characters', '{{wan}} 万字'],
    amountChars: ['{{chars}} characters', '{{chars}} 字'],
    imageTextOnly: [
      ' ({{seat}} sees only the text read from this picture)',
      '（{{seat}} 只能看到从图中读出的文字）',
    ],
    imageNone: [' ({{seat}} cannot see this picture)', '（{{seat}} 看不到这张图）'],
    partsSeen: [
      ' ({{seat}} saw the whole picture, and {{seen}} of its {{total}} parts in detail)',
      '（{{seat}} 看到整张图，并看到 {{total}} 个部分中 {{seen}} 个的细节）',
    ],
    partsNone: [
      ' ({{seat}} saw the whole picture, but none of its parts in detail)',
      '（{{seat}} 看到整张图，但没有看到各部分的细节）',
    ],
    picturesSeen: [
      ' (pictures seen by {{seat}}: {{seen}} of {{total}})',
      '（{{seat}} 看到 {{total}} 张图中的 {{seen}} 张）',
    ],
    picturesTextOnly: [
      ' ({{seat}} sees only the text, not the pictures in it)',
      '（{{seat}} 只能看到文字，看不到其中的图）',
    ],
    docPicturesPartial: [
      ' ({{seat}} was sent only some of the pictures in this {{kind}}: {{seen}})',
      '（这个{{kind}}里的图只有 {{seen}} 张发给了 {{seat}}）',
    ],
    pagesSeen: [
      ' ({{seat}} saw the text, and {{seen}} of its pages as {{seen, plural(one: a picture; many: pictures)}})',
      '（{{seat}} 看到了全文，并以图片形式看到其中 {{seen}} 页）',
    ],
    pagesNone: [
      ' ({{seat}} can see the text, but not its pages as pictures)',
      '（{{seat}} 能看到全文，看不到页面图片）',
    ],
    bothAis: ['both AIs', '两家 AI'],
    reading: ['reading…', '正在读取…'],
    readChars: ['read {{chars}} characters', '已读取 {{chars}} 字'],
    imageNoText: ['picture, no text in it', '图片，其中没有文字'],
    picturesNoText: ['only pictures, no text in it', '只有图片，其中没有文字'],
    notSent: [
      'Some files were not taken, so the question was not sent. Remove them and send again.',
      '有文件未能添加，所以问题没有发出。请移除这些文件后再发送。',
    ],
    docKind: {
      pdf: ['PDF', ' PDF '],
      html: ['web page', '网页'],
      iwork: ['iWork document', ' iWork 文稿'],
    },
    reason: {
      folder: ["Folders can't be attached", '不能添加文件夹'],
      pathInvalid: ['invalid path', '路径无效'],
      unsupportedType: [
        'Unsupported format. Text can be attempted from: {{formats}}; you can also paste the relevant text',
        '格式不支持。可尝试读取文字的格式：{{formats}}；也可以粘贴所需文字',
      ],
      tooMany: ['at most {{max}} files at a time', '一次最多 {{max}} 个文件'],
      tooLarge: [
        'file is {{size}} bytes; limit {{limitMb}} MB ({{limit}} bytes). Choose a smaller file or paste the needed excerpt',
        '文件为 {{size}} 字节；上限 {{limitMb}} MB（{{limit}} 字节）。请选择较小文件或粘贴所需段落',
      ],
      totalTooLarge: [
        'this file is {{size}} bytes; these files exceed {{limitMb}} MB ({{limit}} bytes) together. Send fewer files',
        '此文件为 {{size}} 字节；本次合计超过 {{limitMb}} MB（{{limit}} 字节）。请减少文件',
      ],
      unreadable: ['could not be read', '无法读取'],
      empty: ['the file is empty', '文件是空的'],
      extractionFailed: ['no text could be extracted', '没能提取出文字'],
      extractionLimit: ['Content exceeds the extraction limit', '内容超出提取上限'],
      extractionTimeout: ['Text extraction timed out', '提取文字超时'],
      extractionNoText: [
        'No text was found in this file, so a model that reads text only cannot use it. If it is a picture, a model that can view images may be able to.',
        '这个文件里没有读到文字，只读文字的模型用不了它。如果它是图片，能看图的模型也许可以用。',
      ],
      extractorUnavailable: [
        'the required reader is unavailable in this build; the file was not read',
        '此版本缺少所需的读取组件，文件未被读取',
      ],
      diskFull: [
        'the disk is full, so the file could not be read; make some room and add it again',
        '磁盘已满，文件没能读取；请腾出一些空间后再加入',
      ],
      legacyUnreadable: [
        'this older Excel/PowerPoint file has no text macOS can read; save it as xlsx, pptx or PDF and add it again',
        '这个旧版 Excel/PowerPoint 文件里没有 macOS 能读出的文字；请另存为 xlsx、pptx 或 PDF 后再加入',
      ],
      encrypted: [
        'the file is password-protected; remove the password and add it again',
        '文件有密码保护，读不了；请去掉密码后再加入',
      ],
      resaveNeeded: [
        'macOS cannot read this file on this Mac; save it as docx, xlsx or pptx, or export it as PDF, and add it again',
        '这台 Mac 读不出这个文件的内容；请另存为 docx、xlsx、pptx，或导出为 PDF 后再加入',
      ],
      imageUndecodable: [
        'this Mac cannot decode this picture format (for example AVIF on macOS 12); convert it to PNG or JPEG and add it again',
        '这台 Mac 的系统解不了这种图片格式（例如 macOS 12 上的 AVIF）；请转成 PNG 或 JPEG 后再加入',
      ],
      elsewhere: {
        legacyUnreadable: [
          'this older Excel/PowerPoint file cannot be read on this computer; save it as xlsx, pptx or PDF and add it again',
          '这台电脑读不了这个旧版 Excel/PowerPoint 文件；请另存为 xlsx、pptx 或 PDF 后再加入',
        ],
        resaveNeeded: [
          'this file cannot be read on this computer; save it as docx, xlsx or pptx, or export it as PDF, and add it again',
          '这台电脑读不出这个文件的内容；请另存为 docx、xlsx、pptx，或导出为 PDF 后再加入',
        ],
        imageUndecodable: [
          'this computer cannot decode this picture format; convert it to PNG or JPEG and add it again',
          '这台电脑解不了这种图片格式；请转成 PNG 或 JPEG 后再加入',
        ],
      },
      pictureTooMany: [
        'More than {{max}} picture files. At most {{max}} can be sent at once. Remove some and send again.',
        '图片文件超过 {{max}} 张，一次最多发 {{max}} 张。请减少图片后再发送',
      ],
      pictureTotalTooLarge: [
        'These pictures are too large together for one message. Remove some or use smaller ones.',
        '这些图片合计太大，超过一次能发送的上限。请减少图片或换小一点的图',
      ],
      pictureTooLarge: [
        'This picture is still over the limit after resizing. Use a smaller one.',
        '这张图太大，缩小后仍超过限制。请换一张小一点的图',
      ],
      pictureStripFailed: [
        'This picture could not be prepared before sending, so nothing was sent. Try another picture.',
        '这张图在发送前的处理没有成功，所以没有发送。请换一张图再试',
      ],
      pictureUnreadable: [
        'This picture could not be read. Use another one or save it again.',
        '这张图读不出来。请换一张，或重新保存后再发',
      ],
    },
  },
} as const satisfies TextTree
