/** The detailed answer: its sections, folds and pop-ups. */
import type { TextTree } from '../text-tree'

export const DETAIL_TEXTS = {
  detail: {
    view: ['Opinion', '观点'],
    tocAria: ['Detailed answer contents', '详细回答目录'],
    insights: ['Key insights', '核心见解'],
    plans: ['Proposals', '方案'],
    plansMeta: ['{{n}}, in suggested order', '{{n}} 个，按建议顺序排列'],
    expandAll: ['Expand all', '全部展开'],
    collapseAll: ['Collapse all', '全部收起'],
    risks: ['Risks and counter-arguments', '风险与反对意见'],
    disputes: ['Where the two disagree', '两家的分歧'],
    disputesMeta: ['{{n}}', '{{n}} 处'],
    basis: ['Basis and sources', '依据与来源'],
    sources: ['Sources', '来源'],
    sourcesPanel: [
      "Each source's page retrieval, quote location and support are recorded in the Basis panel.",
      '每个来源的页面获取、原文定位和支持关系，都记录在依据面板里。',
    ],
    sourcePanel: ['View in the panel ›', '在面板中查看 ›'],
    conditionsUnsupported: [
      'Premises (facts or assumptions) with no citable basis yet: {{n}}.',
      '有 {{n}} 项前提（事实或假设）暂无可引用的依据。',
    ],
    conditions: ['Decision conditions', '决策条件'],
    quote: ['“{{text}}”', '「{{text}}」'],
    quickGroups: [
      '{{g}} {{g, plural(one: group; many: groups)}}, {{n}} {{n, plural(one: item; many: items)}}, grouped by content. {{seat}} named the groups; they only sort the items and are not part of the answer.',
      '按内容分为 {{g}} 组，共 {{n}} 条。组名由 {{seat}} 拟定，只用于归类，不属于答案。',
    ],
    forming: ['Detailed answer · taking shape', '详细回答 · 正在成形'],
    toc: {
      plans: ['{{n}} proposals', '{{n}} 个方案'],
      planOne: ['{{n}} proposal', '{{n}} 个方案'],
      risks: ['{{n}} risks', '{{n}} 项风险'],
      riskOne: ['{{n}} risk', '{{n}} 项风险'],
      disputes: ['{{n}} disagreements', '{{n}} 处分歧'],
      disputeOne: ['{{n}} disagreement', '{{n}} 处分歧'],
      order: ['Order of action', '行动顺序'],
    },
    field: {
      how: ['How', '做法'],
      cost: ['Cost', '代价'],
      precedent: ['Precedent', '先例'],
      first: ['First step', '第一步'],
    },
    plan: {
      disputed: ['Disputed ›', '有分歧 ›'],
      disputedTopic: ['{{topic}} disputed ›', '{{topic}}有分歧 ›'],
      merged: ['Added in synthesis: {{note}}', '整理时补充：{{note}}'],
    },
    dispute: {
      settle: ['What would settle it', '怎样才能有定论'],
      paraphrase: ['paraphrased by the organiser', '整理席转述'],
      noteVerbatim: [
        'Both passages are quoted from what each seat wrote itself (found word for word in its first answer or its check); the organiser did not pick a side.',
        '两段话都引自各席自己写的内容（已在它的初答或检查中逐字找到）；整理席没有偏向任何一方。',
      ],
      noteParaphrased: [
        'The organiser paraphrased the two positions, without quotation marks, and did not pick a side.',
        '两家的立场由整理席转述，未加引号；整理席没有偏向任何一方。',
      ],
      noteMixed: [
        "Quoted passages are what each seat wrote itself (found word for word in its first answer or its check), the rest is the organiser's paraphrase; the organiser did not pick a side.",
        '带引号的是各席自己写的内容（已在它的初答或检查中逐字找到），其余是整理席的转述；整理席没有偏向任何一方。',
      ],
    },
    order: {
      both: ['Order, and if only three things', '行动顺序，以及如果只做三件事'],
      sequence: ['Order of action', '行动顺序'],
      three: ['If only three things', '如果只做三件事'],
    },
    three: {
      title: ['If only three things', '如果只做三件事'],
      allBoth: ['All three come from both answers.', '这三件都来自两家的回答。'],
      both: ['{{n}} from both answers', '{{n}} 件来自两家的回答'],
      seat: ['{{n}} proposed only by {{seat}}', '{{n}} 件只有 {{seat}} 提出'],
      merge: ['{{n}} added in the synthesis', '{{n}} 件是整理时补充的'],
      note: ['Of the three: {{parts}}.', '这三件里：{{parts}}。'],
    },
    basisMeta: {
      sources: ['{{n}} {{n, plural(one: source; many: sources)}}', '{{n}} 个来源'],
      facts: ['{{n}} {{n, plural(one: fact; many: facts)}} checked', '检查了 {{n}} 条事实'],
      conditions: [
        '{{n}} {{n, plural(one: condition; many: conditions)}} that would change the advice',
        '{{n}} 个会改变建议的条件',
      ],
    },
    checks: {
      title: ['Fact-check record', '事实核查记录'],
      line: [
        "{{rev}} checked {{n}} {{n, plural(one: fact; many: facts)}} of {{target}}'s: {{result}}",
        '{{rev}} 检查了 {{target}} 的 {{n}} 条事实：{{result}}',
      ],
      notUsed: ['not in the text', '未写入正文'],
      views: [
        "{{n}} of the claims {{n, plural(one: is an opinion; many: are opinions)}} and not fact-checked; the seats only judged each other's reasoning.",
        '有 {{n}} 条主张是观点，没有做事实核查，两席只评判了对方的推理。',
      ],
    },
    raw: {
      title: ['Both originals', '两家原文'],
      sub: ["each seat's full first answer, written independently", '两席各自独立写下的完整初答'],
      full: ['Full first answer ›', '完整初答 ›'],
      meta: ['First answer · {{s}} s · about {{n}} words', '初答 · {{s}} 秒 · 约 {{n}} 字'],
      metaSize: ['First answer · about {{n}} words', '初答 · 约 {{n}} 字'],
      metaPlain: ['First answer', '初答'],
    },
    pop: {
      synthesis: ['Synthesis', '整理'],
      strengthen: ['How the other seat would make it stronger', '另一席的改进建议'],
      seatQuote: ['{{seat}} (its own words): {{text}}', '{{seat}}（原话）：{{text}}'],
      reviewed: ['{{seat}} raised no objection in the final re-check', '{{seat}} 在终稿复核中没有异议'],
      basisView: ['An opinion without a source', '观点，没有来源'],
    },
    origin: {
      both: ['From both answers', '来自两家的回答'],
      seat: ['Proposed by {{seat}}', '{{seat}} 提出'],
      merge: ['Added in synthesis', '整理时补充'],
    },
    quick: {
      both: ['Both say so', '两家都这么说'],
      corrected: ['Was wrong: corrected by {{reviewer}}', '原先有误，{{reviewer}} 已更正'],
      amended: ['Was wrong: corrected by {{seat}}', '原先有误，{{seat}} 已更正'],
      correctedGroup: ['Corrected', '已更正'],
      droppedGroup: ['Not in the answer', '未写进回答'],
      dropped: [
        'Not in the answer: {{reviewer}} corrected {{seat}}',
        '未写进回答：{{reviewer}} 更正了 {{seat}}',
      ],
      confirmed: ['{{seat}}, confirmed by {{reviewer}}', '{{seat}} 说的，{{reviewer}} 已确认'],
      only: ['Only {{seat}} says so', '只有 {{seat}} 这么说'],
    },
    pending: {
      afterAnswers: ['Written once both seats have answered', '两席都答完后再写'],
      afterChecks: ['Known once the cross-check is done', '交叉检查完成后才知道'],
      afterSynthesis: ['Given once the answer is written', '答案写好后给出'],
      answeringOne: ['{{seat}} is still answering', '{{seat}} 仍在作答'],
      answering: ['Both seats are answering', '两席正在作答'],
      checking: ['Cross-checking', '交叉检查中'],
      checksDone: ['fact check done', '事实核查已完成'],
      checksRunning: ['fact check running', '事实核查进行中'],
      later: ['Later', '稍后'],
      merging: ['{{seat}} is merging', '{{seat}} 正在合并'],
      proposed: ['{{seat}} proposed {{n}}', '{{seat}} 提出 {{n}} 个'],
      rawBoth: ['Both answered; you can read them now', '两家都已答完，现在就可以看'],
      rawOne: ['{{seat}} has answered; you can read it now', '{{seat}} 已答完，现在就可以看'],
      sideBySide: ['The two positions will be set side by side', '两家的立场会并排列出'],
      sources: ['{{n}} {{n, plural(one: source; many: sources)}} retrieved', '已获取 {{n}} 个来源'],
      sourcesMore: [
        '{{n}} {{n, plural(one: source; many: sources)}} retrieved, {{m}} being fetched',
        '已获取 {{n}} 个来源，{{m}} 个正在获取',
      ],
    },
    single: {
      claims: ['Checkable points', '可核对的要点'],
      clipped: [
        'The answer was too long to be kept whole: its last part is missing here.',
        '回答太长，没能完整保留：最后一部分没有显示。',
      ],
    },
    copy: {
      tagged: ['{{title}} ({{view}})', '{{title}}（{{view}}）'],
    },
  },
} as const satisfies TextTree
