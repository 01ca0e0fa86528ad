/**
 * What the scripted seats have to say, whatever they are asked: whether an old gas boiler should give way to a heat
 * pump. The figures and the sites are made up.
 */
import type { ClaimKind, DepthDimension } from '../../../src/shared/question/answer/first-answer'
import type { Language, SeatSlot } from '../../../src/shared/question/vocabulary'

/**
 * startStage serves each page at its `url` and splits `text` into paragraphs at line breaks. The
 * texts below hold none, so each page comes out as a single paragraph.
 */
type StoryPage = {
  readonly url: string
  readonly title: string
  /** The sentence that seats quote; it stands in `text`. */
  readonly quote: string
  /**
   * Made of the quote, a space and the rest, so that the quote is found in the page word for word.
   */
  readonly text: string
}

type StoryClaim = {
  readonly text: string
  readonly kind: ClaimKind
  /**
   * The six claims of a seat cover six different dimensions, in the same order for both seats.
   */
  readonly dimension: DepthDimension
  /** The page that backs it, by its place in `pages`. */
  readonly page?: number
}

/**
 * Inferred from what storyIn returns, so that a field added there reaches the synthesis without a
 * second declaration, and a renamed one fails to compile where it is used.
 */
export type Story = ReturnType<typeof storyIn>

/**
 * Builds the whole story afresh in one language and keeps no state. The kWh figures start from
 * 12,000 kWh of heat, and the running costs from electricity at 3.9 times the price of gas.
 * Whoever changes an efficiency or a price has to follow it through the pages, claims, leads and
 * table.
 */
export function storyIn(language: Language) {
  // Both wordings stand side by side at each use, so that neither can be changed unnoticed by the
  // other. Anything but 'zh' gets the English one.
  const say = (en: string, zh: string) => (language === 'zh' ? zh : en)
  // The language is part of the path because startStage serves the pages of every language at
  // once: the English and the Chinese version of a page would otherwise share one address, as in
  // `/en/heating` and `/zh/heating`.
  const page = (host: string, title: string, quote: string, rest: string): StoryPage => ({
    url: `https://${host}/${language}/heating`,
    title,
    quote,
    text: `${quote} ${rest}`,
  })
  // A point's text runs on in the line of its heading, which therefore closes as a sentence does.
  const point = (heading: string, text: string) => ({ heading: `${heading}${say('.', '。')}`, text })

  // The order counts: `page` in the claims, and the places given to `cite` and `restsOn` in the
  // synthesis, are zero-based positions in this list. The field trial has to stay at 0 and the
  // prices at 1.
  const pages = [
    page(
      'fieldtrials.example.org',
      say('Heat pumps in 740 older homes: field results', '740 户老住宅的热泵实测结果'),
      say(
        'Median efficiency rose from 2.8 at 55 °C to 3.5 at 45 °C.',
        '供水温度从 55 °C 降到 45 °C，能效中位数由 2.8 升至 3.5。',
      ),
      say(
        'The age of the house made little difference once the radiators were large enough. The trial measured heat and electricity in every home over two winters, and left out homes whose meters had failed. Most owners kept their pipes and changed two or three radiators.',
        '只要散热器足够大，房龄的影响很小。这项实测连续两个冬天记录每户的供热量和用电量，并剔除了仪表故障的住户。多数住户保留了原有管道，只更换了两三组散热器。研究人员逐户走访，核对了安装记录、室内温度和住户的使用习惯，并把结果与同一街区仍在使用燃气锅炉的住宅作了比较。冬季最冷的两周里，各户的室内温度都保持在设定值附近，没有住户需要另开电暖器。完整的数据和计算方法随报告一并公开，供其他研究者复核。',
      ),
    ),
    page(
      'energyprices.example.com',
      say('Unit prices for gas and electricity', '燃气与电力单价'),
      say('Electricity costs 3.9 times as much as gas per kWh.', '每千瓦时电价是气价的 3.9 倍。'),
      say(
        'Tariffs with cheap night hours bring the ratio down to about 3. The prices are averages over all regions for households that pay by direct debit, and are set anew each quarter. Standing charges are not included, and end for gas when the meter is removed.',
        '采用夜间低谷电价后，这一比值可降到 3 左右。以上价格是各地区自动扣款用户的平均值，每季度重新核定。固定费用不计在内；拆除燃气表后，燃气的固定费用即不再收取。各地区的实际单价略有差别，用户可以在账单的第二页查到自己适用的单价和计费时段。更换电价方案通常不收手续费，但需要安装能够分时计量的电表。本页的数字仅供估算之用，签约之前请向供应商索取书面报价，并留意报价的有效期限和提前解约的条件。',
      ),
    ),
  ] as const

  // From the figures of the first page: 3.5 / 2.8 = 1.25. The same sentence serves as A's first
  // claim, as the text of the flow point, in the analysis and among the facts of the decision
  // conditions.
  const efficiency = say(
    'Cooler radiators raise efficiency by about a quarter.',
    '降低散热器水温，能效可提高约四分之一。',
  )
  const testFirst = say(
    'Run the boiler at 45 °C for a cold fortnight before deciding.',
    '决定之前，先让锅炉以 45 °C 运行两个寒冷的星期。',
  )
  // Keep the order within each seat. The synthesis finds claims by position, counted from 1 in
  // claim ids (`B.c4` is the tariff) and from 0 when it reads this list (`claims.B[2]` is the two
  // quotes). The sixth claims contradict each other about the pipes, which is what the synthesis
  // turns into its disagreement. A's calculation is 12,000 / 3.5 = 3,429, rounded to 3,400.
  const claims: Readonly<Record<SeatSlot, readonly StoryClaim[]>> = {
    A: [
      { text: efficiency, kind: 'fact', dimension: 'evidence', page: 0 },
      {
        text: say(
          'At 45 °C, 12,000 kWh of heat take about 3,400 kWh of electricity.',
          '45 °C 时，12,000 千瓦时热量约需 3,400 千瓦时电。',
        ),
        kind: 'calculation',
        dimension: 'why',
      },
      { text: testFirst, kind: 'recommendation', dimension: 'next_steps' },
      {
        text: say(
          'Larger radiators in two rooms are the cheapest way.',
          '给两个房间换大散热器是最省钱的办法。',
        ),
        kind: 'proposal',
        dimension: 'options',
      },
      {
        text: say('The household stays for ten more years.', '假设这家人还会再住十年。'),
        kind: 'assumption',
        dimension: 'conditions',
      },
      {
        text: say(
          'Narrow pipes may not carry the flow that a heat pump needs.',
          '细管道可能带不动热泵所需的流量。',
        ),
        kind: 'insight',
        dimension: 'risks',
      },
    ],
    B: [
      {
        text: say(
          'Efficiency is a quarter higher at 45 °C than at 55 °C.',
          '45 °C 时的能效比 55 °C 时高四分之一。',
        ),
        kind: 'fact',
        dimension: 'evidence',
        page: 0,
      },
      {
        text: say('Electricity costs several times as much as gas.', '电价是气价的好几倍。'),
        kind: 'fact',
        dimension: 'why',
        page: 1,
      },
      {
        text: say(
          'Get two quotes with a heat-loss survey, room by room.',
          '找两家公司报价，并逐间测算热损失。',
        ),
        kind: 'recommendation',
        dimension: 'next_steps',
      },
      {
        text: say(
          'A tariff with cheap night hours turns a draw into a saving.',
          '改用低谷电价，就能从持平变为省钱。',
        ),
        kind: 'proposal',
        dimension: 'options',
      },
      {
        text: say('There is room for a hot-water cylinder.', '假设家里放得下一个热水罐。'),
        kind: 'assumption',
        dimension: 'conditions',
      },
      {
        text: say(
          'The existing pipes can stay in most houses of this age.',
          '这个年代的房子大多可以保留原有管道。',
        ),
        kind: 'insight',
        dimension: 'risks',
      },
    ],
  }

  // Closes the points of both summaries and becomes the third insight of the synthesis, so that a
  // reader of either is told that the text is invented.
  const scripted = point(
    say('This answer is scripted', '这是脚本写好的回答'),
    say(
      'No model wrote it, and its figures and sources are made up.',
      '它并非出自模型，数字和来源都是虚构的。',
    ),
  )
  const flow = point(say('Flow temperature matters most', '供水温度最关键'), efficiency)
  const tariff = point(
    say('The tariff is the second lever', '电价是第二个因素'),
    say('Cheaper night hours turn a draw into a saving.', '利用夜间低谷电价，就能从持平变为省钱。'),
  )
  // Both leads follow from the figures. At 45 °C, 3,400 kWh of electricity at 3.9 times the gas
  // price cost as much as 13,260 kWh of gas, just under the boiler's 13,300. At 55 °C it would be
  // 4,300 × 3.9 = 16,770, hence the condition. With night hours at a ratio of 3, 3,400 × 3 =
  // 10,200 makes the saving. The seats share their points but rank the first two differently.
  const summaries = {
    A: {
      lead: say(
        'Yes, but see to the radiators first: at 45 °C a heat pump costs no more to run than a new boiler.',
        '可以换，但先处理散热器：供水 45 °C 时，热泵的运行费用不高于新锅炉。',
      ),
      points: [flow, tariff, scripted],
    },
    B: {
      lead: say(
        'Replace it, provided that the house stays warm at 45 °C and you change your tariff.',
        '建议更换，前提是供水 45 °C 时屋里够暖，并且改用分时电价。',
      ),
      points: [tariff, flow, scripted],
    },
  }

  // The last column is 12,000 kWh of heat divided by the efficiency, rounded to hundreds: 13,333,
  // 4,286 and 3,429. Rows are joined by single line breaks, because a blank line would end a
  // Markdown table.
  const table = [
    say('| Heating | Efficiency | kWh bought |', '| 供暖方式 | 能效 | 购入千瓦时 |'),
    '|---|---|---|',
    say('| New boiler | 0.9 | 13,300 |', '| 新锅炉 | 0.9 | 13,300 |'),
    say('| Heat pump at 55 °C | 2.8 | 4,300 |', '| 热泵，55 °C | 2.8 | 4,300 |'),
    say('| Heat pump at 45 °C | 3.5 | 3,400 |', '| 热泵，45 °C | 3.5 | 3,400 |'),
  ].join('\n')

  // `say` goes along so that the synthesis can add sentences of its own in the same language. The
  // parts of the analysis are joined by blank lines, which keep headings, paragraphs and table
  // apart as Markdown blocks.
  return {
    say,
    question: say(
      'Our gas boiler is 17 years old. Should we replace it with a heat pump?',
      '家里的燃气锅炉用了 17 年，该不该换成热泵？',
    ),
    pages,
    claims,
    summaries,
    points: { flow, tariff, scripted },
    testFirst,
    table,
    analysis: [
      say('# What it costs to run', '# 运行费用'),
      efficiency,
      table,
      say('# What to do first', '# 先做什么'),
      testFirst,
    ].join('\n\n'),
    decisionConditions: {
      facts: [{ text: efficiency, basis: 'calculation', evidenceIds: [] }],
      assumptions: [
        {
          text: say('Prices keep their ratio.', '电价与气价的比值不变。'),
          origin: 'for_comparison',
          whyItMatters: say('Dearer gas favours the heat pump.', '气价上涨对热泵有利。'),
        },
      ],
      recommendation: {
        text: say('Test this winter, and replace in summer.', '今冬先测试，夏天再更换。'),
        goal: say('A warm house at no higher cost.', '屋里暖和，费用不增加。'),
        reasons: [say('A working boiler buys you time.', '锅炉还能用，就有时间从容决定。')],
      },
      whenToChange: [
        {
          condition: say('Most rooms stay cold in the test', '测试时多数房间不够暖'),
          change: say('Insulate first.', '先做保温。'),
          basis: '',
          precise: false,
          calculationEvidenceIds: [],
        },
      ],
      stillToConfirm: [say('Where the outdoor unit may stand.', '室外机可以放在哪里。')],
    },
  }
}
