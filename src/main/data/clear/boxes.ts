/** The warning boxes before a clear. Return and Escape cancel each of them. */
import type { MessageBoxAnswer, MessageBoxOptions } from '../../../shell/shell'
import type { ClearLabels } from '../labels'

type Words = Pick<MessageBoxOptions, 'message' | 'detail'>

/**
 * The checkbox sits on the last box only, so the answer to that box carries the choice about the
 * keys.
 */
export function buildClearConfirmSteps(
  labels: ClearLabels,
  initialDeleteKeys: boolean,
): readonly [MessageBoxOptions, MessageBoxOptions] {
  return [
    warning(labels.step1, [labels.cancel, labels.continue]),
    {
      ...warning(labels.step2, [labels.cancel, labels.confirmClear]),
      checkboxLabel: labels.deleteKeys,
      checkboxChecked: initialDeleteKeys,
    },
  ]
}

export function buildExportFailedStep({ cancel, exportFailed }: ClearLabels): MessageBoxOptions {
  return warning(exportFailed, [cancel, exportFailed.clearAnyway])
}

/**
 * Both builders put the cancel label first, so position 1 is the button that goes on. Any other
 * response counts as a refusal.
 */
export function isConfirmed({ response }: MessageBoxAnswer): boolean {
  return response === 1
}

/**
 * `defaultId` and `cancelId` both point at position 0, so callers must pass the cancel label
 * first.
 */
function warning({ message, detail }: Required<Words>, buttons: readonly string[]): MessageBoxOptions {
  return { type: 'warning', buttons, defaultId: 0, cancelId: 0, message, detail }
}
