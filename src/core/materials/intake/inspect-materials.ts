/** Judges the files of a batch one by one. A file that cannot be used is a rejected view, never an error. */
import { basename, extname, isAbsolute } from 'node:path'
import { CHAT_MATERIAL_LIMITS, chatMaterialKind } from '../../../shared/material-limits'
import type { MaterialInput, MaterialInspection, MaterialInspectOptions } from './reading'

/** One inspection for each input, in their order. Throws only what `assertActive` throws. */
export async function inspectMaterials(
  inputs: readonly MaterialInput[],
  options: MaterialInspectOptions,
): Promise<readonly MaterialInspection[]> {
  options.assertActive?.()
  const inspections = inputs.map((input, position) => inspectMaterial(input, position, options))
  options.assertActive?.()
  return inspections
}

/** Lower-case and without the dot; empty for a name that has none. */
export function extension(fileName: string): string {
  return extname(fileName).slice(1).toLowerCase()
}

function inspectMaterial(
  { path }: MaterialInput,
  position: number,
  { questionVersion, now }: MaterialInspectOptions,
): MaterialInspection {
  const fileName = isAbsolute(path) ? basename(path) : path
  return {
    status: 'rejected',
    view: {
      id: null,
      title: fileName,
      fileName,
      extension: extension(fileName),
      bytes: 0,
      chars: 0,
      status: 'rejected',
      reason: refusalOf(path, position),
      questionVersion,
      addedAt: now(),
      truncated: false,
      extraction: null,
    },
  }
}

function refusalOf(path: string, position: number): string {
  if (position >= CHAT_MATERIAL_LIMITS.maxFiles) return 'too_many'
  if (!isAbsolute(path)) return 'path_invalid'
  if (chatMaterialKind(basename(path)) === null) return 'unsupported_type'
  // The program has no reader for any kind of file yet.
  return 'extractor_unavailable'
}
