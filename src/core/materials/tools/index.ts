/** The readers' tools on this system. The platform is looked at here and nowhere else. */
import { macosDocumentTools } from './macos/documents'
import { macosPictureTools } from './macos/pictures'
import { officePandocCommand } from './office-runtime'
import { askChild, pdfrenderCommand } from './portable/ask-child'
import { portableDocumentTools } from './portable/documents'
import { childEncodingGuess } from './portable/encoding-guess'
import { portablePictureTools } from './portable/pictures'
import type { ReaderTools } from './reader-tools'
import type { BoundedRunner } from './runners/bounded-run'
import { runBounded } from './runners/run-bounded'

/**
 * Both parts may be left out; the running process's platform and `runBounded` then take their
 * place.
 */
type System = { readonly platform?: NodeJS.Platform; readonly runner?: BoundedRunner }

/**
 * Only `darwin` chooses the programs of macOS; every other platform gets the portable set. All
 * tools made by one call share the same runner, so a runner passed in here sees every run that
 * they start through it.
 */
export function chatReaderTools(
  resourcesFolder?: string,
  officeOverride?: string,
  { platform = process.platform, runner = runBounded }: System = {},
): ReaderTools {
  // The platform's tools are spread first, so a key written after them would win over one of the
  // same name.
  return {
    ...(platform === 'darwin'
      ? { ...macosDocumentTools(runner), ...macosPictureTools(runner) }
      : { ...portableDocumentTools(runner), ...portablePictureTools(runner) }),
    pandoc: officePandocCommand(resourcesFolder, officeOverride),
    pdfrender: pdfrenderCommand(),
    runner,
    guessEncoding: childEncodingGuess(runner),
    // This and `drawScans` stand outside the platform's choice: a Mac asks the child for them too.
    scansAmong: (path, pages, deadline) => askChild(runner, 'scansAmong', { path, pages }, deadline),
    drawScans: (path, pages, deadline) => askChild(runner, 'drawScans', { path, pages }, deadline),
  }
}
