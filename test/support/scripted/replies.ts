/** The reply that a seat which does as it is told gives in each phase and tier. */
import { QUICK_CLAIM_KINDS } from '../../../src/shared/question/answer/first-answer'
import type { JudgesWord } from '../../../src/shared/question/checks'
import type { SeatSlot } from '../../../src/shared/question/vocabulary'
import { type Asked, referredTo, type ShownPage } from './asked'
import { heldWords } from './held-words'
import { type Story, storyIn } from './story'
import { revision, synthesis } from './syntheses'

export type Plot = {
  /** The addresses that first answers name: the story's own pages with true, none when absent. */
  readonly pages?: boolean | readonly string[]
  /**
   * Seat B's second claim is judged incorrect. Of a quick answer that settles it, since B has nothing against A's, which is
   * then read; `in_reply` has A prefer B's all the same, so that the claim stands in the reply.
   */
  readonly disagreement?: boolean | 'in_reply'
  /** Whoever checks B states a fact from a fetched page; with `disagreement` it replaces the incorrect claim. */
  readonly statement?: boolean
  /**
   * What the author of a quick reply makes of each change in it; the last word holds for all further ones. It agrees
   * unless told otherwise.
   */
  readonly author?: readonly JudgesWord['right'][]
  /** The first review of a deep synthesis objects, and the organiser revises. */
  readonly revision?: boolean
}

/** `voice` chooses which of the story's two answers is the seat's. Keys that the prompt does not ask for are left out. */
export function scriptedReply(asked: Asked, voice: SeatSlot, plot: Plot = {}): Record<string, unknown> {
  const reply = Object.entries(replyIn(asked, voice, plot, storyIn(asked.outputScope.language)))
  return Object.fromEntries(reply.filter(([key]) => asked.replyKeys.includes(key)))
}

function replyIn(asked: Asked, voice: SeatSlot, plot: Plot, story: Story): object {
  switch (asked.phase) {
    case 'initial':
      return firstAnswer(asked, voice, plot, story)
    case 'respond':
      return response(asked, voice, plot, story)
    case 'cross_check':
      return crossCheck(asked, plot, story)
    case 'evidence':
      return { candidateUrls: namedPages(plot, story), notes: null }
    case 'source_confirm':
      return asked.changes === undefined ? confirmation(asked, story) : lastWord(asked, plot, story)
    case 'organize':
      return asked.tier === 'deep' ? synthesis(asked, story) : quickPlan(asked, story)
    case 'incremental_review':
      return review(asked, plot, story)
    case 'revise':
      return revision(asked, story)
  }
}

function namedPages({ pages }: Plot, story: Story): readonly string[] {
  return pages === true ? story.pages.map(({ url }) => url) : pages || []
}

/** The page that backs a claim, and words of it: the story's own page where it is shown, else any other. */
function backing(asked: Asked, story: Story, place: number | undefined) {
  if (place === undefined) return null
  const own = story.pages[place]
  const foreign = asked.pages.filter((page) => story.pages.every(({ url }) => url !== page.url))
  const page = asked.pages.find(({ url }) => url === own?.url) ?? foreign[place] ?? foreign[0]
  if (page === undefined) return null
  return { sourceId: page.sourceId, text: own && page.text.includes(own.quote) ? own.quote : wordsOf(page) }
}

function wordsOf({ text }: ShownPage): string {
  const longest = text.split('\n').reduce((most, line) => (line.length > most.length ? line : most))
  return longest.slice(0, 80).trim()
}

function firstAnswer(asked: Asked, voice: SeatSlot, plot: Plot, story: Story) {
  const deep = asked.tier === 'deep'
  const referred = referredTo(asked)
  const claims = story.claims[voice].filter(
    ({ kind }) => deep || QUICK_CLAIM_KINDS.some((each) => each === kind),
  )
  return {
    summary: referred === null ? summaryIn(asked, voice, story) : { lead: referred, points: [] },
    ...(asked.tier === 'quick' ? {} : { analysis: story.analysis }),
    claims: claims.map(({ text, kind, dimension, page }, index) => {
      const quote = backing(asked, story, page)
      const materials = index === 1 ? asked.materials.map(({ id }) => id) : []
      return {
        text,
        kind,
        scope: '',
        evidenceIds: [...(quote === null ? [] : [quote.sourceId]), ...materials],
        quotes: quote === null ? [] : [{ ...quote, kind: 'verbatim' }],
        uncertainty: '',
        essential: index < 3,
        ...(deep ? { dimension } : {}),
      }
    }),
    candidateUrls: namedPages(plot, story),
    ...(deep ? { decisionConditions: story.decisionConditions } : {}),
  }
}

/** Unless the user numbered the parts, a lead holds the whole quick reply. A deep one comes before the long answer. */
function summaryIn({ tier, prompt }: Asked, voice: SeatSlot, { summaries, table }: Story) {
  const { lead, points } = summaries[voice]
  if (tier === 'deep' || prompt.includes('The user numbered the parts')) return { lead, points }
  const passages = points.map(({ heading, text }) => `**${heading}** ${text}`)
  return { lead: [lead, ...(tier === 'quick' ? [table, ...passages] : [])].join('\n\n'), points: [] }
}

function response(asked: Asked, voice: SeatSlot, plot: Plot, story: Story) {
  const { say } = story
  const touched = asked.previousAnswer?.claims.slice(0, 1).map(({ claimId }) => claimId) ?? []
  const reason = say('It holds under the new condition too.', '在新的条件下依然成立。')
  return {
    respondedToUserMessageId: asked.latestUserMessage?.id ?? '',
    understanding: `${say('You added: ', '你补充了：')}${asked.latestUserMessage?.text.slice(0, 200)}`,
    handling: say('I checked my answer against it.', '我已据此重新核对回答。'),
    affectedClaimIds: touched,
    unresolved: null,
    answer: firstAnswer(asked, voice, plot, story),
    changes: touched.map((claimId) => ({ claimId, newClaimIndex: 1, reason })),
  }
}

function crossCheck(asked: Asked, plot: Plot, story: Story) {
  const { say } = story
  const { peerAnswer: peer, questionVersion } = asked
  if (peer === null) throw new Error('A cross-check came without the answer to check')
  const claimIds = peer.claims.map(({ claimId }) => claimId)
  const wrong = plot.disagreement && peer.slot === 'B' ? claimIds[1] : undefined
  const prices = backing(asked, story, 1)
  const states = plot.statement && peer.slot === 'B' && prices !== null
  return {
    sourceStatements: states ? [{ text: prices.text, replaces: wrong ?? null, quotes: [prices] }] : [],
    verdicts: [...claimIds, `${peer.slot}.conclusion.v${questionVersion}`].map((targetClaimId) => ({
      targetClaimId,
      verdict: targetClaimId === wrong ? 'incorrect' : 'supported',
      reason:
        targetClaimId === wrong
          ? say(
              'The ratio depends on the tariff, and decides the result.',
              '比值取决于电价方案，而它决定了结论。',
            )
          : say('It agrees with the measured figures.', '与实测数字一致。'),
    })),
    issues: (wrong === undefined ? [] : [wrong]).map((targetClaimId) => ({
      targetClaimId,
      pointIndex: null,
      issueType: 'fact',
      severity: 'material',
      summary: say('The price ratio is too vague.', '价格比值太笼统。'),
      proposedCorrection: story.pages[1].quote,
      requiresNewEvidence: true,
      evidenceIds: prices === null ? [] : [prices.sourceId],
    })),
    edits: [],
    better: plot.disagreement === 'in_reply' && peer.slot === 'B' ? 'other' : null,
    otherwise: null,
    premiseIssue: null,
    sourceSupport: peer.claims.flatMap(({ claimId }, index) => {
      const page = backing(asked, story, story.claims[peer.slot][index]?.page)
      const judgement = claimId === wrong ? 'partial' : 'supports'
      return page === null ? [] : [{ sourceId: page.sourceId, claimId, judgement }]
    }),
    strongestInsight: {
      claimId: claimIds[0] ?? null,
      text: story.points.flow.heading,
      why: say('It decides the running cost.', '它决定了运行费用。'),
    },
    weakestArgument: null,
    missedAngles: [say('What a grant would change.', '补贴会带来什么变化。')],
    mergeable: [],
  }
}

function lastWord(asked: Asked, { author = [] }: Plot, { say }: Story) {
  const reason = say('I worked it out again.', '我重新算过了。')
  const settle = say(
    '**Take a map along.** The two AIs disagree; the guide can tell.',
    '**带上地图。** 两家 AI 说法不同，可以问向导。',
  )
  const words = (asked.changes ?? []).map(({ number }) => {
    const right = author[number - 1] ?? author.at(-1) ?? 'text'
    return { number, reason, right, settle, follows: null }
  })
  return { words, further: heldWords(asked, words) }
}

function confirmation({ statements, sourceConfirmationTargets: targets }: Asked, { say }: Story) {
  return {
    verdicts: statements
      .filter(({ statementId }) => targets.includes(statementId))
      .map(({ statementId, quotes }) => ({
        statementId,
        verdict: 'supported',
        reason: say('The page says so in these words.', '网页原文就是这样写的。'),
        sameAs: null,
        conflictsWith: [],
        sourceSupport: quotes.map(({ sourceId }) => ({ sourceId, judgement: 'supports' })),
      })),
    supersedes: [],
  }
}

/** Asked after the checks, or early with the first answers alone. */
function quickPlan(asked: Asked, { say }: Story) {
  const rows = asked.checked?.filter(({ replacedBy }) => replacedBy === undefined)
  const claims = rows?.map(({ claim }) => claim) ?? asked.answers?.flatMap((answer) => answer.claims) ?? []
  const idsOf = (facts: boolean) =>
    claims
      .filter(({ kind }) => ['fact', 'calculation'].includes(kind) === facts)
      .map(({ claimId }) => claimId)
  const version = asked.questionVersion
  return {
    sections: [
      { title: say('Running cost', '运行费用'), claimIds: idsOf(true) },
      { title: say('What to do', '该怎么做'), claimIds: idsOf(false) },
    ],
    keepDisagreements:
      rows?.filter(({ mark }) => mark === 'disputed').map(({ claim }) => claim.claimId) ?? [],
    citeSourceIds: asked.sources.filter(({ status }) => status === 'fetched').map(({ sourceId }) => sourceId),
    decisionConditionsFrom: null,
    equivalentClaims: [{ a: `A.c1.v${version}`, b: `B.c1.v${version}` }],
  }
}

function review(asked: Asked, plot: Plot, { say }: Story) {
  const objects = plot.revision && asked.synthesis?.revision === undefined
  return {
    textHash: /the hash ([0-9a-f]{64})/.exec(asked.prompt)?.[1] ?? '',
    newFacts: [],
    changedConditions: objects
      ? [say('The gain in efficiency was measured in older homes only.', '能效的提高只在老住宅中测得。')]
      : [],
    disagreementAsConsensus: [],
    depthLost: [],
  }
}
