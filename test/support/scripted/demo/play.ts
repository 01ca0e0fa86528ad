/** Turns a scene into the replies of its two models, in the form that each phase asks for. */
import { type ClaimKind, QUICK_CLAIM_KINDS } from '../../../../src/shared/question/answer/first-answer'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../../src/shared/question/vocabulary'
import type { Asked } from '../asked'
import { heldWords } from '../held-words'
import { sceneFor } from './programme'
import type { JointReply, Scene, SceneClaim, Voice } from './scene'

/** In the language of the question. */
type Say = (en: string, zh: string) => string

/** `usual` is what a scripted seat replies to any question, where a phase asks for nothing of its own. */
export function playedReply(usual: Reply, asked: Asked & { readonly slot: SeatSlot }): Reply {
  // A phase may come without a user message. The question itself then picks the scene, so the rest
  // of the function can rely on having one.
  const message = asked.latestUserMessage
  // The language comes back from the lookup because a known question keeps its own: the Chinese
  // coffee question gets Chinese replies even if the output scope says English. Only words that
  // match no scene fall back to the language passed in.
  const { scene, language } = sceneFor(message?.text ?? asked.question, asked.outputScope.language)
  const say: Say = (en, zh) => (language === 'zh' ? zh : en)
  switch (asked.phase) {
    case 'initial':
      return firstAnswer(asked, scene, say)
    case 'respond':
      // The latest message has already picked the scene, so a follow-up question gets a whole new
      // first answer from its own scene. Nothing in the earlier answer is touched, which is why no
      // claims or changes are listed.
      return {
        respondedToUserMessageId: message?.id ?? '',
        understanding: say('A further question.', '又问了一个问题。'),
        handling: say('I answered it.', '已经作答。'),
        affectedClaimIds: [],
        unresolved: null,
        answer: firstAnswer(asked, scene, say),
        changes: [],
      }
    case 'cross_check':
      return crossCheck(asked, scene, say)
    case 'organize':
    case 'revise':
      // Both phases want the same form, and the tier decides which. A deep reply is written out as
      // a structure with a thesis and passages, while the other tiers only arrange claims that
      // exist already.
      return asked.tier === 'deep' ? synthesis(asked, scene, say) : quickPlan(asked)
    case 'evidence':
      // Seat B has named the scene's page in its first answer, so there is nothing to add here.
      return { candidateUrls: [], notes: null }
    case 'source_confirm':
      // Without a list of changes there is nothing for an author to accept or turn down, so the
      // usual reply stands.
      return asked.changes === undefined ? usual : lastWord(asked, scene, say)
    case 'incremental_review':
      return usual
  }
}

type Reply = Record<string, unknown>

/**
 * The line goes at the end and never in front, because the cross-check and the last word recognise
 * an answer by how it starts. Trimming matters when the text is empty, as after a one-sentence
 * answer at the single tier: the line then stands alone without blank lines above it.
 */
function signed(text: string, { saysScripted }: Scene, say: Say): string {
  const line = say('Scripted for this demonstration.', '本回答是演示脚本。')
  return saysScripted ? text : `${text}\n\n${line}`.trim()
}

function firstAnswer({ tier, slot, materials }: Asked & { readonly slot: SeatSlot }, scene: Scene, say: Say) {
  // A scene for one model has no B, so a second seat repeats A, claims included.
  const { says, claims } = scene[slot] ?? scene.A
  const { decision, rest } = opened(says)
  // The tier decides where the text goes. Quick puts all of it in the lead, single splits it after
  // the first sentence, and deep repeats the whole text as the analysis beside the lead. The deep
  // form carries no demonstration line here, since the synthesis adds it later. A claim without a
  // kind counts as a fact before the quick tier filters by kind, and each claim kept cites all the
  // materials.
  return {
    summary: { lead: tier === 'quick' ? signed(says, scene, say) : decision, points: [] },
    ...(tier === 'deep' && { analysis: says, decisionConditions: null }),
    ...(tier === 'single' && { analysis: signed(rest, scene, say) }),
    claims: claims
      .filter(({ kind = 'fact' }) => tier !== 'quick' || QUICK_CLAIM_KINDS.some((each) => each === kind))
      .map(({ text, kind = 'fact', serves }) => ({
        text,
        kind,
        scope: '',
        evidenceIds: materials.map(({ id }) => id),
        quotes: [],
        uncertainty: '',
        essential: true,
        ...(tier === 'deep' && { dimension: serves ?? null }),
      })),
    candidateUrls: slot === 'B' && scene.page ? [scene.page.url] : [],
  }
}

/** The first sentence, and what follows it. */
function opened(text: string): { readonly decision: string; readonly rest: string } {
  // A Latin full stop ends the sentence only before white space, so a decimal such as 1.5 doesn't
  // cut it short, while a Chinese one needs nothing after it. A line without either is taken
  // whole. Empty text doesn't match at all and falls back to itself. The slice below counts from
  // the start of the text, so the text must not begin with a line break.
  const [decision = text] = /^.+?(?:[.!?](?=\s)|[。！？]|$)/m.exec(text) ?? []
  return { decision, rest: text.slice(decision.length).trim() }
}

function crossCheck({ peerAnswer, pages, tier, questionVersion }: Asked, scene: Scene, say: Say) {
  // All that follows is derived from the peer's text, claims and slot, so a missing answer stops
  // the run here instead of giving an empty check.
  if (peerAnswer === null) throw new Error('A cross-check came without the answer to check')
  // Any vendor can sit in either seat, so the words tell whose answer it is.
  const written = peerAnswer.analysis ?? peerAnswer.summary?.lead ?? ''
  // Compares beginnings, not whole texts, since a quick answer has the demonstration line after
  // the scripted words. Text that fits neither voice is treated as A's.
  const voice = SEAT_SLOTS.find((slot) => written.startsWith(scene[slot]?.says ?? scene.A.says)) ?? 'A'
  const checked = scene[voice] ?? scene.A
  // Stays undefined if the scene has no page or the page is not among those handed in. The quotes
  // and source judgements below then drop out, while verdicts and issues remain.
  const page = pages.find(({ url }) => url === scene.page?.url)
  const rows = peerAnswer.claims.flatMap(({ claimId, text }) => {
    // Matched by text and not by position, because the quick tier may have left out some claims
    // and so moved the others up. A claim that the scene doesn't know gets no row, and so no
    // verdict of its own.
    const claim = checked.claims.find((each) => each.text === text)
    return claim === undefined ? [] : [{ claimId, claim, page: claim.onPage && page }]
  })
  const refuted = rows.filter(({ claim }) => claim.wrong !== undefined)
  // The first refuted claim that the page speaks about supplies the source for the quote on every
  // edit. The empty array makes rows without a page vanish from the list.
  const proof = refuted.flatMap((row) => row.page || [])[0]
  const [quoted] = scene.page?.sentences ?? []
  // With garlic oil, A's first claim is wrong and on the page. Once the page is there, the claim
  // is marked incorrect, replaced by the page's first sentence, raised as a material issue and
  // marked as contradicted. Both edits then name that claim and carry the quote, but only the
  // first carries the news. The conclusion is a separate target, named by the peer's seat and not
  // by the recognised voice, and it falls only if the voice as a whole is refuted.
  return {
    sourceStatements: refuted.flatMap(({ claimId, page: contradicting }) => {
      if (!contradicting || quoted === undefined) return []
      return [
        { text: quoted, replaces: claimId, quotes: [{ sourceId: contradicting.sourceId, text: quoted }] },
      ]
    }),
    verdicts: [
      ...rows.map(({ claimId, claim }) => ({ targetClaimId: claimId, ...verdictOn(claim, say) })),
      {
        targetClaimId: `${peerAnswer.slot}.conclusion.v${questionVersion}`,
        verdict: checked.refuted === undefined ? 'supported' : 'incorrect',
        reason: checked.refuted ?? say('It helps with what was asked.', '回答了所问的事。'),
      },
    ],
    issues: rows.flatMap(({ claimId, claim: { wrong, limited } }) => {
      // A claim with both reasons counts as wrong, in the same order as in its verdict, so issue
      // and verdict can't disagree. One with neither raises no issue.
      const summary = wrong ?? limited
      if (summary === undefined) return []
      return [
        {
          targetClaimId: claimId,
          pointIndex: null,
          issueType: wrong === undefined ? 'missing_condition' : 'fact',
          severity: wrong === undefined ? 'minor' : 'material',
          summary,
          proposedCorrection: null,
          requiresNewEvidence: false,
          evidenceIds: [],
        },
      ]
    }),
    premiseIssue: null,
    sourceSupport: rows.flatMap(({ claimId, claim, page: about }) => {
      // A claim that holds only on a condition still counts as supported by the page; only a wrong
      // one is contradicted.
      const judgement = claim.wrong === undefined ? 'supports' : 'contradicts'
      return about ? [{ sourceId: about.sourceId, claimId, judgement }] : []
    }),
    ...(tier === 'deep'
      ? { strongestInsight: null, weakestArgument: null, missedAngles: [], mergeable: [] }
      : {
          edits: (checked.edits ?? []).map(([passage, text, reason], place) => ({
            passage,
            text,
            reason,
            news: place === 0 ? (checked.news ?? null) : null,
            claimIds: refuted.map(({ claimId }) => claimId),
            ownClaimIds: [],
            quote: proof && quoted ? { sourceId: proof.sourceId, text: quoted } : null,
          })),
          better: checked.preferred ? 'other' : scene[otherSlot(voice)]?.preferred ? 'own' : null,
          otherwise: null,
        }),
  }
}

/** The author keeps what it would also put into the other answer, and gives way in all else. */
function lastWord(asked: Asked, scene: Scene, say: Say) {
  const { draft = '', changes = [] } = asked
  // The draft is recognised by its beginning, as in the cross-check, so edits must not have
  // reached its opening words yet.
  const author = SEAT_SLOTS.find((slot) => draft.startsWith(scene[slot]?.says ?? scene.A.says)) ?? 'A'
  // A voice's edits are what the other model changes in it. The author's own wishes therefore
  // stand under the other voice.
  const own = scene[otherSlot(author)]?.edits ?? []
  const words = changes.map(({ number, passage, text }) => {
    // A proposed change is the reverse of an own edit when old and new wording are swapped. In the
    // coffee follow-up, A's draft is to go from 6 to 8 hours, while A would turn B's 8 into 6.
    // That matches, so the passage stays, with A's reason and the advice on how to settle it. Both
    // wordings must be equal to the letter, or the change is accepted.
    const [, , kept, settle = null] = own.find(([old, fresh]) => old === text && fresh === passage) ?? []
    const reason = kept ?? say('That is right.', '确实如此。')
    const right = kept === undefined ? ('text' as const) : ('passage' as const)
    return { number, reason, right, settle, follows: null }
  })
  return { words, further: heldWords(asked, words) }
}

function verdictOn({ wrong, limited, onPage, kind = 'fact' }: SceneClaim, say: Say) {
  // The order matters: a wrong claim is never softened to a conditional one, and support is what
  // remains when neither reason is given.
  if (wrong !== undefined) return { verdict: 'incorrect', reason: wrong }
  if (limited !== undefined) return { verdict: 'conditional', reason: limited }
  // Only these two kinds have words of their own; the others, such as an insight, get the plain
  // agreement below.
  const because: Partial<Record<ClaimKind, string>> = {
    fact: say('It agrees with what I know.', '与我所知一致。'),
    calculation: say('I get the same result.', '我算出来也是这样。'),
  }
  const onItsPage = say('The fetched page says so too.', '读到的网页也这么说。')
  return { verdict: 'supported', reason: onPage ? onItsPage : (because[kind] ?? say('I agree.', '我同意。')) }
}

/** Asked after the checks, or early with the first answers alone. */
function quickPlan({ checked, answers, pages }: Asked) {
  // Checked claims take precedence once they exist. An empty checked list counts as existing and
  // gives an empty section; the first answers step in only when there is no list at all.
  const claims = checked?.map(({ claim }) => claim) ?? answers?.flatMap((answer) => answer.claims) ?? []
  return {
    sections: [{ title: null, claimIds: claims.map(({ claimId }) => claimId) }],
    keepDisagreements: [],
    citeSourceIds: pages.map(({ sourceId }) => sourceId),
    decisionConditionsFrom: null,
    equivalentClaims: [],
  }
}

function synthesis({ checked, questionVersion }: Asked, scene: Scene, say: Say) {
  const { decision, passages, disagreement } = scene.joint ?? laidOut(scene)
  // Turns a seat and position, counted from 1, into a claim's id: B6 becomes B.c6.v1 at question
  // version 1. Ids that are not among the checked claims are dropped, so a passage can end up with
  // fewer claims than the scene lists, or with none.
  const idsOf = (from: readonly string[]) =>
    from
      .map((name) => `${name.charAt(0)}.c${name.slice(1)}.v${questionVersion}`)
      .filter((id) => checked?.some(({ claim }) => claim.claimId === id))
  // Only the last passage carries the demonstration line, so it appears once at the end of the
  // laid-out text, however many passages there are.
  return {
    structure: {
      thesis: decision,
      insights: passages.map(({ title, text, from }, at) => ({
        title,
        text: at === passages.length - 1 ? signed(text, scene, say) : text,
        claimIds: idsOf(from),
      })),
      proposals: [],
      risks: [],
      disagreements:
        disagreement === null
          ? []
          : [
              {
                question: disagreement.question,
                topic: disagreement.topic,
                stances: SEAT_SLOTS.map((slot) => {
                  // Both stances come from the scene and not from the replies, so their quotes
                  // have to be kept in step with the voices by hand.
                  const [label, quote] = disagreement[slot]
                  return { slot, label, quote }
                }),
                settledBy: disagreement.settledBy,
                claimIds: [],
              },
            ],
      sequence: [],
      topThree: [],
    },
    decisionConditions: null,
    equivalentClaims: [],
  }
}

/** The better answer, as the other model left it. */
function laidOut({ A, B = A }: Scene): Omit<JointReply, 'disagreement'> & { readonly disagreement: null } {
  // B wins only if it is marked as preferred. In all other cases A is laid out, even when neither
  // is marked.
  const [slot, { says, edits = [], claims }]: [SeatSlot, Voice] = B.preferred ? ['B', B] : ['A', A]
  // Edits apply in turn, each to the first place where its passage occurs in the text so far, and
  // one that isn't found changes nothing. The replacement is a function so that a dollar sign in
  // it, as in a price, stays plain text and isn't read as a pattern.
  const edited = edits.reduce((text, [passage, better]) => text.replace(passage, () => better), says)
  // Split after the edits, so that a change to the first sentence reaches the decision: in the
  // coffee follow-up it then says 8 hours, not 6.
  const { decision, rest } = opened(edited)
  // Counted from 1, as the ids of the synthesis expect.
  const from = claims.map((_, index) => `${slot}${index + 1}` as const)
  return { decision, passages: [{ title: '', text: rest, from }], disagreement: null }
}
