/** What a scripted organiser writes in the deep tier: a synthesis in the form that it is asked for, and its revision. */
import { SEAT_SLOTS, type SeatSlot } from '../../../src/shared/question/vocabulary'
import { type Asked, referredTo } from './asked'
import type { Story } from './story'

/**
 * Takes its wording from the story but its ids from the prompt: a claim or page that the prompt
 * lacks is left out and not made up. `revised` changes nothing but the flow text, and with it the
 * first insight and the first paragraph.
 */
export function synthesis(asked: Asked, story: Story, revised = false) {
  const { say, points, summaries } = story
  const { restsOn, cite, claimOf } = groundsOf(asked)
  // Flow rests on the first page and the first claim of each seat, the tariff on the second page
  // and B's fourth claim. If the prompt has them all, flow's origin is 'both' and the tariff's is
  // 'B'.
  const [flow, tariff] = [restsOn(0, ['A', 1], ['B', 1]), restsOn(1, ['B', 4])]
  const flowText = `${revised ? say('In older homes: ', '就老住宅而言，') : ''}${points.flow.text}${cite(0)}`
  // Decides two things that must agree: whether the list of disagreements has its one entry, and
  // whether the second proposal refers to it as number 1. Without checked claims the comparison
  // yields false.
  const contested = asked.checked?.some(({ mark }) => mark === 'disputed') === true
  // A point's heading ends in a full stop, one character in either language. It is cut off here,
  // where the heading gets a line of its own.
  const paragraph = (heading: string, text: string, { claimIds, sourceIds }: typeof flow) => ({
    text: `# ${heading.slice(0, -1)}\n\n${text}`,
    claimIds,
    sourceIds,
    correctionOf: [],
  })
  // Where `restsOn` is spread in before other fields, those fields win: the third insight keeps
  // its claim ids but replaces origin, merge note and quotes. References between the parts count
  // from 1, so `proposals: [2]` in the sequence means the two quotes, and reordering the proposals
  // means renumbering the sequence and the top three. Flow and tariff ask for different claims, so
  // the joined `usedClaimIds` names none twice.
  return {
    structure: {
      thesis: referredTo(asked) ?? summaries.A.lead + say(' Test it this winter.', '今冬先测试。'),
      insights: [
        { title: points.flow.heading, text: flowText, nature: 'fact', ...flow },
        { title: points.tariff.heading, text: `${points.tariff.text}${cite(1)}`, nature: 'view', ...tariff },
        {
          title: points.scripted.heading,
          text: points.scripted.text,
          nature: 'view',
          ...restsOn(null, ['A', 5], ['B', 5]),
          origin: 'synthesis',
          mergeNote: say('Added so that nobody relies on it.', '特此说明，以免有人信以为真。'),
          seatQuotes: [],
        },
      ],
      proposals: [
        {
          name: say('Test the house at 45 °C this winter', '今冬用 45 °C 测试全屋'),
          summary: say(
            'Let the rooms tell you which radiators are too small.',
            '让房间告诉你哪些散热器太小。',
          ),
          how: `${story.testFirst}${cite(0)}\n\n${story.table}`,
          cost: say('Nothing but a few cool evenings.', '只需忍受几个稍凉的夜晚。'),
          precedent: null,
          firstStep: say('Turn the flow temperature down tonight.', '今晚就调低供水温度。'),
          disagreements: [],
          ...restsOn(0, ['A', 3]),
        },
        {
          name: say('Get two surveyed quotes', '请两家公司实测后报价'),
          summary: say(
            'A survey settles the size of the pump and the pipes.',
            '实测才能确定热泵和管道的规格。',
          ),
          how: story.claims.B[2]?.text,
          cost: null,
          precedent: null,
          firstStep: null,
          disagreements: contested ? [1] : [],
          ...restsOn(null, ['B', 3]),
        },
      ],
      risks: [
        {
          title: say('The pipes may be too narrow.', '管道可能太细。'),
          text: say('New pipes mean lifting floors.', '更换管道就得撬开地板。'),
          nature: 'view',
          ...restsOn(null, ['A', 6]),
        },
      ],
      disagreements: (contested ? [null] : []).map(() => ({
        question: say('Can the existing pipes stay?', '原有管道能否保留？'),
        topic: say('pipes', '管道'),
        stances: SEAT_SLOTS.map((slot) => ({
          slot,
          label: slot === 'A' ? say('Doubtful', '存疑') : say('Most likely', '多半可以'),
          quote: story.claims[slot][5]?.text,
        })),
        settledBy: say('A survey of the pipe runs.', '实地查看管路。'),
        claimIds: SEAT_SLOTS.flatMap((slot) => claimOf(slot, 6)?.claimId ?? []),
        sourceIds: [],
      })),
      sequence: [
        { when: say('This winter', '今年冬天'), text: story.testFirst, proposals: [1], sourceIds: [] },
        { when: say('In spring', '明年春天'), text: story.claims.B[2]?.text, proposals: [2], sourceIds: [] },
      ],
      topThree: [
        { proposal: 1, reason: say('It costs nothing and decides the rest.', '不花钱，又能决定其余的事。') },
      ],
    },
    summary: summaries.A,
    paragraphs: [
      paragraph(points.flow.heading, `${flowText}\n\n${story.table}`, flow),
      paragraph(points.tariff.heading, `${points.tariff.text}${cite(1)}`, tariff),
    ],
    usedClaimIds: [...flow.claimIds, ...tariff.claimIds],
    citeSourceIds: [...flow.sourceIds, ...tariff.sourceIds],
    decisionConditions: story.decisionConditions,
    equivalentClaims: [],
  }
}

/** Changes the first insight or paragraph. Holds every form of a revision; the prompt's schema picks one. */
export function revision(asked: Asked, story: Story) {
  const whole = synthesis(asked, story, true)
  const reason = story.say('It now says where this was measured.', '补充了测量的范围。')
  // The order matters: the whole synthesis comes first, and the fields after it override its own.
  // A patch therefore gets null for summary and decision conditions, while other modes keep them.
  // Paragraph index 1 is `paragraphs[0]`, and `i1` goes with the first insight, the two places
  // that hold the revised flow text.
  return {
    ...whole,
    ...(asked.mode === 'patch' ? { summary: null, decisionConditions: null } : {}),
    changedParagraphs: [{ index: 1, ...whole.paragraphs[0], reason }],
    thesis: null,
    insights: [{ id: 'i1', ...whole.structure.insights[0], reason }],
    proposals: [],
    risks: [],
    disagreements: [],
    sequence: null,
    topThree: null,
    removeIds: [],
  }
}

/** The claims and pages of the prompt that the story's items can rest on. */
function groundsOf({ checked, pages, questionVersion }: Asked) {
  // Positions count from 1, and the version must match too: for B's fourth claim in version 2 the
  // id is `B.c4.v2`. Undefined if no claim was checked under that id.
  const claimOf = (slot: SeatSlot, position: number) =>
    checked?.find(({ claim }) => claim.claimId === `${slot}.c${position}.v${questionVersion}`)?.claim
  // Goes by place alone, so the prompt has to list its pages in the story's order. Null asks for
  // no page, and a place past the end finds none.
  const sourceOf = (place: number | null) => (place === null ? undefined : pages[place]?.sourceId)
  return {
    claimOf,
    // The space belongs to the citation, so that a text without a source does not end in a blank.
    cite: (place: number) => (sourceOf(place) === undefined ? '' : ` [${sourceOf(place)}]`),
    // Gathers what an item rests on: at most one page, and those of the wanted claims that the
    // prompt holds.
    restsOn: (place: number | null, ...wanted: readonly (readonly [SeatSlot, number])[]) => {
      const claims = wanted.flatMap(([slot, position]) => {
        const claim = claimOf(slot, position)
        return claim === undefined ? [] : [{ slot, claim }]
      })
      // Origin goes by the number of claims found: two give 'both', one gives its seat, none gives
      // 'synthesis'. 'both' is right as long as a call names each seat at most once. A missing
      // source becomes an empty list, which `flat` dissolves.
      return {
        origin: claims.length > 1 ? 'both' : (claims[0]?.slot ?? 'synthesis'),
        claimIds: claims.map(({ claim }) => claim.claimId),
        sourceIds: [sourceOf(place) ?? []].flat(),
        correctionOf: [],
        mergeNote: null,
        seatQuotes: claims.map(({ slot, claim }) => ({ slot, quote: claim.text })),
      }
    },
  }
}
