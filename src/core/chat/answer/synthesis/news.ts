/**
 * The `news` of a deep synthesis: a warning to a user who has acted on a draft, from the seat that writes or revises the
 * synthesis.
 */
import type { DeepSynthesis } from '../../../../shared/question/answer/deep-synthesis'
import { writersNewsReplySchema } from '../../../seats/reply/organize'

type News = Pick<DeepSynthesis, 'news'>

export function newsOf({ news }: News): News {
  return news === undefined ? {} : { news }
}

export function writtenNews(reply: unknown): News {
  const news = writersNewsReplySchema.safeParse(reply).data?.news
  return newsOf({ news: news === '' ? null : news })
}

/** A patch has null for what it keeps, so an empty sentence takes the old one away. */
export function patchedNews(reply: unknown, reviewed: News): News {
  const news = writersNewsReplySchema.safeParse(reply).data?.news ?? null
  return news === null ? newsOf(reviewed) : { news: news || null }
}
