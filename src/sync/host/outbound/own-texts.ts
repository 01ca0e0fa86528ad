/** Keeps the names of attached files out of the titles that this computer's conversations carry to the cloud. */
import type { QuestionReadOutcome } from '../../../core/chat/store/question-file'
import type { Steps } from '../../../core/tasks/steps'
import type { Stamp } from '../../../shared/stamps'
import { errorKindOf } from '../../error-kind'
import type { SyncLog } from '../../log'
import { projectConversationTexts } from '../../projection/project'
import { type Conversation, isQuestionId } from '../../records/state'
import { conversationToWire } from '../../records/wire'
import { conversationOf, markOffline } from '../sidecar/entries'
import type { SyncMetaData } from '../sidecar/meta-format'

export type ConversationTexts = Pick<Conversation, 'title' | 'shortTitle'>

type ReprojectionPorts = {
  readonly readState: (questionId: string) => QuestionReadOutcome
  /** Nothing of this question may be sent until its file could be read. */
  readonly hold: (questionId: string) => void
  readonly stamp: () => Stamp
  readonly log: SyncLog
}

export const BLANK: ConversationTexts = { title: '', shortTitle: '' }

export function sameTexts(a: ConversationTexts, b: ConversationTexts): boolean {
  return a.title === b.title && a.shortTitle === b.shortTitle
}

/** Only a text that changes takes the stamp. */
export function withTexts(stored: Conversation, texts: ConversationTexts, stamp: Stamp): Conversation {
  return {
    ...stored,
    ...(texts.title !== stored.title && { title: texts.title, titleStamp: stamp }),
    ...(texts.shortTitle !== stored.shortTitle && {
      shortTitle: texts.shortTitle,
      shortTitleStamp: stamp,
      // A typed name is known by these two stamps being equal.
      ...(stored.shortTitleUserSet && { shortTitleUserSetStamp: stamp }),
    }),
  }
}

/**
 * Projects the stored texts again, against the question files as they are now. What changes is marked as changed
 * offline; the caller saves and queues it. Answers whether anything did.
 */
export function* reprojectOwnTexts(
  data: SyncMetaData,
  ports: ReprojectionPorts,
  questionIds: readonly string[] = Object.keys(data.conversations),
): Steps<boolean> {
  let changed = false
  for (const questionId of questionIds) {
    yield
    const entry = data.conversations[questionId]
    const stored = entry?.owner === data.deviceId && isQuestionId(questionId) ? conversationOf(entry) : null
    if (entry === undefined || stored === null || stored.deleted) continue
    const texts = safeTexts(questionId, stored, ports)
    if (sameTexts(texts, stored)) continue
    data.conversations[questionId] = {
      ...entry,
      wire: conversationToWire(withTexts(stored, texts, ports.stamp())),
    }
    markOffline(data, questionId)
    changed = true
  }
  return changed
}

/** Texts that cannot be projected are blanked rather than sent as they are. */
function safeTexts(
  questionId: string,
  stored: ConversationTexts,
  ports: ReprojectionPorts,
): ConversationTexts {
  const blanked = (errorKind: string) => {
    if (!sameTexts(stored, BLANK)) {
      ports.log('projection of the stored conversation texts failed, the texts are blanked', {
        questionId,
        errorKind,
      })
    }
    return BLANK
  }
  try {
    const file = ports.readState(questionId)
    if (file.state === 'absent') return blanked('noQuestionFile')
    if (file.state === 'view') {
      return projectConversationTexts(file.view, { title: stored.title, shortTitle: stored.shortTitle })
    }
    const fields = { questionId, errorKind: file.errorKind }
    ports.log('stored conversation texts held back, the question file cannot be read now', fields)
    ports.hold(questionId)
    return stored
  } catch (error) {
    return blanked(errorKindOf(error))
  }
}
