/** The claims of a single-seat answer. Nobody checked them, so they carry no marks. */
import type { SingleAnswer } from '../../../shared/question/answer/single-answer'
import { Cites } from '../marks/cites'
import { claimExtras } from '../model/claim-notes'
import type { BodyProps } from './body-props'
import { NoteLines } from './note-lines'
import './claims.css'
import { inline } from '../prose/inline'

export function SingleBody({ view, version, answer, onCite }: BodyProps & { readonly answer: SingleAnswer }) {
  return (
    <ul>
      {answer.claims.map((claim) => (
        <li key={claim.claimId} className="claim">
          <p dir="auto">{inline(claim.text)}</p>
          <NoteLines lines={claimExtras(claim)} />
          <span className="claim__cites">
            <Cites view={view} version={version} ids={claim.evidenceIds} onCite={onCite} />
          </span>
        </li>
      ))}
    </ul>
  )
}
