/** What the members of an Office or OpenDocument file are by their names. */

/**
 * Pictures, sound and film. They are passed over, whatever refers to them: letters with photos would otherwise count as
 * large.
 */
export const MEDIA =
  /\.(?:png|jpe?g|jfif|gif|bmp|tiff?|[ew]m[fz]|wdp|svg|webp|heic|mp[34]|m4[av]|mpe?g|mov|avi|wav|wm[av])$/i

/** What a Word file has inserted is read as another one by this name only. */
export function isWordFile(name: string): boolean {
  return /\.docx$/i.test(name)
}
