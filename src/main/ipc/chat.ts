/** The requests about questions. */
import { ChatMaterialsRefusedError } from '../../core/materials/attachment-errors'
import type { MaterialsRejected } from '../../shared/question/materials'
import type { Language } from '../../shared/question/vocabulary'
import { CHAT_WEB_SOURCES_SETTING_KEY, chatWebSourcesEnabled } from '../../shared/settings'
import { forgetFiling } from '../../sync/host/joints/forget-filing'
import type { AnswerImageSources, AnswerImagesReader } from '../chat/answer-images'
import type { MainServices } from '../services-types'
import { languageOf } from '../stores/settings'
import type { HandleRequest } from './answer-channel'

export type ChatIpcServices = Pick<MainServices, 'chat' | 'folders' | 'settings' | 'logger'> & {
  /** A ready reader; without one, `makeAnswerImages` makes it at the first request. */
  readonly chatAnswerImages?: AnswerImagesReader | undefined
  readonly makeAnswerImages: (sources: AnswerImageSources, language: () => Language) => AnswerImagesReader
}

export function registerChatIpc(handle: HandleRequest, services: ChatIpcServices): void {
  const { chat, folders, logger } = services
  // Kept across requests, so a reader is made at most once for each registration.
  let answerImages = services.chatAnswerImages

  handle('chat.list', () => chat.list())
  handle('chat.get', ({ questionId }) => chat.get(questionId))
  handle('chat.listPage', (input) => chat.listPage(input))
  // Only `chat.ask` and `chat.interject` turn refused files into an answer. Elsewhere such an
  // error fails the request.
  handle('chat.ask', (input) => refusedAsValue(() => chat.ask(input)))
  // The defaults stand in for fields that the window left out: a soft interjection without files.
  handle('chat.interject', ({ questionId, text, mode = 'soft', materials = [], begunOn }) =>
    refusedAsValue(() => chat.interject(questionId, text, mode, materials, begunOn)),
  )
  handle('chat.interruptNow', ({ questionId }) => chat.interruptNow(questionId))
  handle('chat.switchSeat', ({ questionId, slot, seat }) => chat.switchSeat(questionId, slot, seat))
  handle('chat.stop', ({ questionId }) => chat.stop(questionId))
  handle('chat.continueCheck', ({ questionId }) => chat.continueCheck(questionId))
  handle('chat.wrapUp', ({ questionId }) => chat.wrapUp(questionId))
  handle('chat.delete', async ({ questionId }) => {
    // The question goes first. If its removal rejects, the line below is not reached and the
    // folder keeps its entry.
    const answer = await chat.remove(questionId)
    // Also when there was nothing left to delete: its folder would go on counting the question.
    forgetFiling(folders, questionId, (message, fields) => logger.info(fields, message))
    return answer
  })
  handle('chat.seats', () => chat.seats())
  handle('chat.prepareMaterials', ({ materials }) => chat.prepareMaterials(materials))
  handle('chat.answerImages', ({ questionId, questionVersion }) => {
    // Made only when images are first asked for, unless a ready reader was passed in.
    answerImages ??= answerImagesOf(services)
    return answerImages(questionId, questionVersion)
  })
}

/** Runs a send. A refused batch of files is an answer, not a failure: the window shows each file's reason. */
export async function refusedAsValue<Answer>(
  work: () => Promise<Answer>,
): Promise<Answer | MaterialsRejected> {
  // The `await` is needed: a promise returned without it would reject outside this `try`, and the
  // refusal would reach the window as a failure.
  try {
    return await work()
  } catch (error) {
    // Only the refusal of files becomes a value. Any other error goes on unchanged to the frame,
    // which logs it.
    if (!(error instanceof ChatMaterialsRefusedError)) throw error
    return { status: 'materials_rejected', materials: error.materials }
  }
}

/**
 * Gives the reader functions instead of values, so that a reader made once still follows later
 * changes.
 */
function answerImagesOf({ chat, settings, makeAnswerImages }: ChatIpcServices): AnswerImagesReader {
  const sources: AnswerImageSources = {
    // `async` turns both a plain answer and a thrown error of `chat.get` into a promise.
    view: async (questionId) => chat.get(questionId),
    // Read from the settings at each call: switching web sources off takes effect without a new
    // reader.
    webAllowed: () => chatWebSourcesEnabled(settings.get(CHAT_WEB_SOURCES_SETTING_KEY)),
  }
  return makeAnswerImages(sources, () => languageOf(settings))
}
