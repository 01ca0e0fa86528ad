/** What the months are called beside a figure, each in English and German. */
export const MONTHS: readonly (readonly string[])[] =
  'january januar,february februar,march märz,april,may mai,june juni,july juli,august,september,october oktober,november,december dezember'
    .split(',')
    .map((names) => names.split(' '))
