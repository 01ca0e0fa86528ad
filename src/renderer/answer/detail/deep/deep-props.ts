/** What every section of the structured deep layout is given. */
import type { DeepStructure } from '../../../../shared/question/answer/deep-structure'
import type { DeepAnswer } from '../../../../shared/question/answer/deep-synthesis'
import type { DetailProps } from '../detail-state'

export type DeepProps = DetailProps & { readonly answer: DeepAnswer; readonly structure: DeepStructure }
