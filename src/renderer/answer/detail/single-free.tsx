/** A single-seat answer in its own words, with its checkable points folded away beside the sources. */
import type { SingleAnswer } from '../../../shared/question/answer/single-answer'
import { Notice } from '../../controls/notice'
import { isAnalysisClipped } from '../../selectors/version'
import { useTranslation } from '../../texts/i18n'
import { NoteLines } from '../bodies/note-lines'
import { quoteNotes } from '../bodies/row-notes'
import { Cites } from '../marks/cites'
import { claimExtras } from '../model/claim-notes'
import { inline } from '../prose/inline'
import { BasisFold } from './basis/basis-fold'
import { citedOf } from './cited'
import type { DetailProps } from './detail-state'
import './detail.css'

type SingleFreeProps = DetailProps & { readonly answer: SingleAnswer }

export function SingleFree(props: SingleFreeProps) {
  const { t } = useTranslation()
  const { version, answer } = props
  return (
    <div className="chat-detail">
      {citedOf(props).prose(answer.analysis ?? '')}
      {isAnalysisClipped(version, answer.organizer) && <Notice>{t('chat.detail.single.clipped')}</Notice>}
      <SingleBasis {...props} />
    </div>
  )
}

export function SingleBasis(props: SingleFreeProps) {
  const points = props.answer.claims.length > 0 && <CheckablePoints {...props} />
  return (
    <div>
      <BasisFold {...props} notices={points} checks={false} />
    </div>
  )
}

function CheckablePoints({ view, version, answer, detail }: SingleFreeProps) {
  const { t } = useTranslation()
  return (
    <div className="stack">
      <h4 className="label">{t('chat.detail.single.claims')}</h4>
      <ul className="point-list">
        {answer.claims.map((claim) => (
          <li key={claim.claimId} dir="auto">
            {inline(claim.text)}
            <Cites
              view={view}
              version={version}
              ids={claim.evidenceIds}
              claimIds={[claim.claimId]}
              onCite={detail.cite}
            />
            <NoteLines lines={[...quoteNotes(t, version, { claim }), ...claimExtras(claim)]} />
          </li>
        ))}
      </ul>
    </div>
  )
}
