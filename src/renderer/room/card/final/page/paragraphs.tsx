/** A deep reply that came in paragraphs. Whose claims each of them rests on shows with the detail. */
import type { DeepAnswer } from '../../../../../shared/question/answer/deep-synthesis'
import { ParagraphMarks } from '../../../../answer/bodies/deep-body'
import { useOneOpen } from '../../../../answer/bodies/use-one-open'
import { citedInReply } from '../../../../answer/detail/cited'
import type { DetailProps } from '../../../../answer/detail/detail-state'
import { inOrder } from '../../../../controls/in-order'
import '../../../../answer/detail/deep/passages.css'

type Props = DetailProps & { readonly answer: DeepAnswer; readonly marked: boolean }

export function Paragraphs({ answer, marked, ...of }: Props) {
  const popUpOf = useOneOpen<number>()
  return inOrder(answer.paragraphs ?? [], (paragraph, place) => (
    <section className="passage">
      {citedInReply(of, paragraph.claimIds).prose(paragraph.text)}
      {marked && <ParagraphMarks {...of} answer={answer} paragraph={paragraph} {...popUpOf(place)} />}
    </section>
  ))
}
