/** Texts are written for a Mac. On any other system they speak of a computer. */
export function inDeviceWords(text: string, onMac: boolean): string {
  return onMac ? text : text.replace(/(?<=this )Mac\b/gi, 'computer').replace(/这台 Mac ?/g, '这台电脑')
}
