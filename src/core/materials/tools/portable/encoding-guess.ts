/** The guess at a text's encoding, on every system by our own child: the tables it takes are large. */
import { CHAT_READ_LIMITS } from '../../read-limits'
import type { EncodingGuess } from '../../texts/text-encoding'
import { withExtractionFile } from '../extraction-file'
import type { BoundedRunner } from '../runners/bounded-run'
import { askChild } from './ask-child'

export function childEncodingGuess(runner: BoundedRunner): EncodingGuess {
  return (sample) =>
    withExtractionFile(sample, 'txt', (path) =>
      askChild(runner, 'guessEncoding', { path }, Date.now() + CHAT_READ_LIMITS.fileMs),
    )
}
