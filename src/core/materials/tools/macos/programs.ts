/** The programs that every Mac has. */
export const MACOS_PROGRAMS = Object.freeze({
  osascript: '/usr/bin/osascript',
  textutil: '/usr/bin/textutil',
  mdimport: '/usr/bin/mdimport',
  sips: '/usr/bin/sips',
  qlmanage: '/usr/bin/qlmanage',
})
