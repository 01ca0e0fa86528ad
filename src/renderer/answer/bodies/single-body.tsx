/** The claims of a single-seat answer. Nobody checked them, so they carry no marks. */
import type { SingleAnswer } from '../../../shared/question/answer/single-answer'
import { useTranslation } from '../../texts/i18n'
import { Cites } from '../marks/cites'
import { claimExtras } from '../model/claim-notes'
import { inline } from '../prose/inline'
import type { BodyProps } from './body-props'
import { NoteLines } from './note-lines'
import { quoteNotes } from './row-notes'
import './claims.css'

export function SingleBody({ view, version, answer, onCite }: BodyProps & { readonly answer: SingleAnswer }) {
  const { t } = useTranslation()
  return (
    <ul>
      {answer.claims.map((claim) => (
        <li key={claim.claimId} className="claim">
          <p dir="auto">{inline(claim.text)}</p>
          <NoteLines lines={[...quoteNotes(t, version, { claim }), ...claimExtras(claim)]} />
          <span className="claim__cites">
            <Cites view={view} version={version} ids={claim.evidenceIds} onCite={onCite} />
          </span>
        </li>
      ))}
    </ul>
  )
}
