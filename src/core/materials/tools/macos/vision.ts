/** Text recognition by the Vision framework of macOS, reached through a script for osascript. */
import { z } from 'zod'
import { parseJson } from '../../../../shared/basics/parse-json'
import { searchEnvironment } from '../../../processes/tool-environment'
import { type Recognition, recognizerOf } from '../ocr-outcome'
import type { PictureTools } from '../picture-tools'
import type { BoundedRunner, BoundedRunResult } from '../runners/bounded-run'
import { MACOS_PROGRAMS } from './programs'

/**
 * Names the engine for the recogniser and is also handed out as `ocrTool`, so both places must use
 * this one constant.
 */
export const HOST_OCR_ENGINE = 'macos-vision'

/** The path travels in the environment, so that no file name becomes part of the script. */
const PATH_VARIABLE = 'KESTRANE_OCR_PATH'

/**
 * The value of the last expression is printed to stdout, so failures that the script notices come
 * back as JSON too. Only the best candidate of each result is taken, and a picture without text
 * gives an empty list rather than a failure.
 */
const VISION_SCRIPT = `
ObjC.import('Foundation');
ObjC.import('Vision');
function recognize() {
  var path = ObjC.unwrap($.NSProcessInfo.processInfo.environment.objectForKey('${PATH_VARIABLE}'));
  if (!path || !$.NSFileManager.defaultManager.fileExistsAtPath(path)) {
    return { ok: false, reason: 'file_missing' };
  }
  var handler = $.VNImageRequestHandler.alloc.initWithURLOptions($.NSURL.fileURLWithPath(path), $({}));
  var request = $.VNRecognizeTextRequest.alloc.init;
  request.recognitionLevel = 0;
  request.usesLanguageCorrection = true;
  request.recognitionLanguages = $(['zh-Hans', 'zh-Hant', 'en-US', 'ja-JP']);
  if (!handler.performRequestsError($.NSArray.arrayWithObject(request), $())) {
    return { ok: false, reason: 'recognition_failed' };
  }
  var lines = [];
  (ObjC.unwrap(request.results) || []).forEach(function (result) {
    var best = (ObjC.unwrap(result.topCandidates(1)) || [])[0];
    if (best) lines.push(ObjC.unwrap(best.string));
  });
  return { ok: true, lines: lines };
}
JSON.stringify(recognize());
`

/**
 * A failure whose reason is missing or no string still counts as a reply, with
 * `recognition_failed` filled in. A line that is no string is not forgiven and makes the whole
 * reply unreadable.
 */
const replySchema = z.discriminatedUnion('ok', [
  z.object({ ok: z.literal(true), lines: z.array(z.string()) }),
  z.object({ ok: z.literal(false), reason: z.string().catch('recognition_failed') }),
])

/**
 * The runner is called directly and its raw result is sorted by `recognitionOf`, so a failed run
 * becomes a reason in the outcome.
 */
export function visionRecognizer(runner: BoundedRunner): PictureTools['recognizeText'] {
  return recognizerOf(HOST_OCR_ENGINE, async (path, timeoutMs) =>
    recognitionOf(
      await runner({
        executable: MACOS_PROGRAMS.osascript,
        args: ['-l', 'JavaScript', '-e', VISION_SCRIPT],
        timeoutMs,
        env: searchEnvironment({ [PATH_VARIABLE]: path }),
      }),
    ),
  )
}

function recognitionOf({
  timedOut,
  spawnError,
  exitCode,
  stdout,
  durationMs,
}: BoundedRunResult): Recognition {
  // Must come first: a run stopped for time can have a null exit code, which the next check would
  // report as `spawn_failed`.
  if (timedOut) return { reason: 'timeout', durationMs }
  if (spawnError !== undefined || exitCode !== 0) {
    // Without a spawn error the detail gives the exit code, such as `exit 1`, or `exit signal`
    // when there is none.
    return { reason: 'spawn_failed', detail: spawnError ?? `exit ${exitCode ?? 'signal'}`, durationMs }
  }
  const reply = parseVisionOutput(stdout)
  if (reply === null) return { reason: 'unreadable_output', durationMs }
  if (reply.ok) return { lines: reply.lines.map((line) => line.trim()), durationMs }
  // Only `file_missing` passes through; any other reason is folded into `recognition_failed`, so
  // callers meet a fixed set.
  return { reason: reply.reason === 'file_missing' ? reply.reason : 'recognition_failed', durationMs }
}

/** Null when the output is not the script's reply. */
export function parseVisionOutput(stdout: string): z.infer<typeof replySchema> | null {
  return replySchema.safeParse(parseJson(stdout.trim())).data ?? null
}
