import { CHAT_PICTURE_LIMITS } from '../../../shared/material-limits'

/** 1 Mbit/s. */
const SLOW_LINE_BITS_PER_MS = 1_000

/**
 * How long that many pictures are on their way at most. As the largest one needs on a slow line, so a usual one
 * arrives in that time too while the other seat sends the same.
 */
export function pictureUploadMs(pictures: number): number {
  return (pictures * CHAT_PICTURE_LIMITS.maxPictureBase64Chars * 8) / SLOW_LINE_BITS_PER_MS
}
