/** Which question the chat room shows. The frame, the room and the sidebar's list share it. */
import { create } from 'zustand'

type AppMode = {
  /** Absent until the first opening, null for a new question. */
  readonly chatQuestionId?: string | null
  /** How often a new question was opened; tells one new question from the next. */
  readonly newQuestions: number
  readonly openQuestion: (questionId: string | null) => void
}

export const useAppMode = create<AppMode>((set) => ({
  newQuestions: 0,
  openQuestion: (chatQuestionId) =>
    set(({ newQuestions }) => ({
      chatQuestionId,
      newQuestions: chatQuestionId === null ? newQuestions + 1 : newQuestions,
    })),
}))
