/** Questions put straight into a profile, for a window that is to start with a library. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { QUESTION_FILE } from '../../../src/core/chat/store/question-file'
import { ChatQuestionStore } from '../../../src/core/chat/store/question-store'
import type { QuestionView } from '../../../src/shared/question/view'
import { bareView } from '../questions/question-view'

/** Answers their ids, in the order given. */
export function storeQuestions(profile: string, questions: readonly Partial<QuestionView>[]): string[] {
  const store = new ChatQuestionStore(profile)
  return questions.map((fields) => {
    const view = bareView({ ...fields, questionId: store.newQuestionId() })
    writeFileSync(join(store.questionDirectory(view.questionId), QUESTION_FILE), JSON.stringify(view))
    return view.questionId
  })
}
