/** A name that the user typed for a question on the phone takes the place of its title. */
import type { QuestionView } from '../../../shared/question/view'
import { Stamp } from '../../../shared/stamps'
import { projectConversationTexts } from '../../projection/project'
import type { Conversation } from '../../records/state'
import { conversationOf, isOwn } from '../sidecar/entries'
import type { SyncMetaData } from '../sidecar/meta-format'

/** In code points. */
const INBOUND_TITLE_MAX = 200
const ELLIPSIS = '\u2026'

/** Null when the text holds nothing but blanks. */
export function oneLineName(text: string): string | null {
  const line = text
    .toWellFormed()
    .replace(/[\p{Cc}\s]+/gu, ' ')
    .trim()
  if (line === '') return null
  const kept = [...line.slice(0, 2 * INBOUND_TITLE_MAX)].slice(0, INBOUND_TITLE_MAX).join('')
  return kept === line ? line : kept.trimEnd() + ELLIPSIS
}

export function remoteTitleOf(conversation: Conversation | null | undefined): string | null {
  return conversation?.shortTitleUserSet && !conversation.deleted
    ? oneLineName(conversation.shortTitle)
    : null
}

/** The same view when the name changes nothing. */
export function retitled(view: QuestionView, name: string | null): QuestionView {
  if (name === null || name === view.title) return view
  try {
    // Then the cloud only holds our own title, with the names of files replaced.
    if (projectConversationTexts(view, { title: view.title }).title === name) return view
  } catch {
    // Without the projection that cannot be ruled out.
    return view
  }
  return { ...view, title: name }
}

/** Only for a question made here, and only when the name and its mark as typed were written together. */
export function typedNameOf(data: SyncMetaData, questionId: string): string | null {
  const stored = isOwn(data, questionId) ? conversationOf(data.conversations[questionId]) : null
  if (stored === null || Stamp.compare(stored.shortTitleStamp, stored.shortTitleUserSetStamp) !== 0)
    return null
  return remoteTitleOf(stored)
}

/** The title to show in place of the view's own, or null. */
export function typedNameFor(data: SyncMetaData, view: QuestionView): string | null {
  const named = retitled(view, typedNameOf(data, view.questionId))
  return named === view ? null : named.title
}
