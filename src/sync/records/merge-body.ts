/** Bodies merge whole, by revision. When two copies of one revision differ, the question's owner keeps its own. */
import { sha256Hex } from '../../core/files/sha256'
import type { Steps } from '../../core/tasks/steps'
import { acceptBody } from './body-gates'
import { ProjectionFailedError, projectedViewText } from './body-size'
import type { QuestionBody, SyncState } from './state'

/** The pulled copies that lose to what this device holds, so that the cloud has to be told. */
export type OutdatedBody = 'staleRevision' | 'sameRevisionDivergentKeptLocal' | 'conversationDeleted'

type BodyDecision = {
  readonly take: boolean
  readonly remark?: { readonly code: string; readonly detail: string }
}

/** The page's bodies in their order, without exact repeats. */
export function* distinctBodies(bodies: readonly QuestionBody[]): Steps<QuestionBody[]> {
  const distinct = new Map<string, QuestionBody>()
  for (const body of bodies) {
    distinct.set(`${sha256Hex(body.viewJSON)} ${body.revision} ${body.conversationId}`, body)
    yield
  }
  return [...distinct.values()]
}

/** `rows` is the number of different bodies that the page brought for the question. */
export function decideBody(
  pulled: QuestionBody,
  rows: number,
  state: SyncState,
  owned: boolean,
): BodyDecision {
  if (rows > 1) return refuse('multipleBodies', `${rows} body rows for one conversation`)
  const gate = acceptBody(pulled.viewJSON, pulled.revision)
  if (!gate.ok) return refuse(gate.reason, 'inbound body gate')
  if (state.conversations.get(pulled.conversationId)?.deleted) {
    return refuse('conversationDeleted', 'the conversation is a tombstone here')
  }

  const stored = state.bodies.get(pulled.conversationId)
  if (!stored) return { take: true }
  if (stored.revision > pulled.revision) {
    return refuse('staleRevision', `stored ${stored.revision} > incoming ${pulled.revision}`)
  }
  if (stored.revision < pulled.revision) {
    const detail = `incoming ${pulled.revision} > stored ${stored.revision} on a question created here`
    return owned ? { take: true, remark: { code: 'remoteHigherRevisionOnOwned', detail } } : { take: true }
  }

  if (sameProjection(stored.viewJSON, pulled.viewJSON)) return { take: false }
  const code = owned ? 'sameRevisionDivergentKeptLocal' : 'sameRevisionDivergentOverwritten'
  return { take: !owned, remark: { code, detail: `revision ${pulled.revision}` } }
}

function refuse(code: string, detail: string): BodyDecision {
  return { take: false, remark: { code, detail } }
}

function sameProjection(stored: string, pulled: string): boolean {
  try {
    const projected = projectedViewText(pulled)
    return stored === pulled || projectedViewText(stored) === projected
  } catch (error) {
    if (error instanceof ProjectionFailedError) return false
    throw error
  }
}
