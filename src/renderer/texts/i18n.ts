/**
 * The window's translation. Importing this file sets it up; the texts are part of the script, so the first
 * render already finds them. A lookup of a key that does not exist does not compile.
 */
import { createInstance, type i18n as I18n, type Namespace, type TFunction } from 'i18next'
import { useMemo, useSyncExternalStore } from 'react'
import { ipcErrorLanguage as languageOf } from '../../shared/ipc/failure'
import { PRODUCT_NAME } from '../../shared/product'
import type { Language } from '../../shared/question/vocabulary'
import { writtenIn } from '../../shared/rules/written-in'
import { withoutDirectionMarks } from './direction-marks'
import { chinese, english, type Resources } from './resources'

declare module 'i18next' {
  interface CustomTypeOptions {
    defaultNS: 'translation'
    resources: Resources
    interpolationFormatTypeMap: { plural: number }
  }
}

/** The lookup of the default namespace in the current language. */
export type Translate = TFunction

export const i18n: I18n = createInstance()

void i18n.init({
  resources: { en: english, zh: chinese },
  lng: 'en',
  fallbackLng: 'en',
  initAsync: false,
  interpolation: {
    // React escapes markup by itself; what is left to do is to keep a value from mirroring its sentence.
    escapeValue: true,
    escape: withoutDirectionMarks,
    // Values are often a model's own words, and may hold "{{" or "$t(".
    skipOnVariables: true,
    defaultVariables: { product: PRODUCT_NAME },
  },
})

// As in "{{n}} {{n, plural(one: source; many: sources)}}".
i18n.services.formatter?.add('plural', (value, _language, { one, many }) => (value === 1 ? one : many))

/**
 * The lookup of a namespace, in the current language. The hook of react-i18next copies the whole instance for each
 * component; that was more than a third of what drawing an answer took.
 */
export function useTranslation<const Ns extends Namespace = 'translation'>(ns?: Ns) {
  const language = useCurrentLanguage()
  const t = useMemo(() => withPlainTexts(i18n.getFixedT<Ns>(language, ns), language, ns), [language, ns])
  return { t, i18n }
}

/** Hands out a text without values as it is written; the library searches each for what it may have to fill in. */
function withPlainTexts<Lookup extends CallableFunction>(
  lookup: Lookup,
  language: string,
  ns: Namespace = 'translation',
): Lookup {
  return new Proxy(lookup, {
    apply(_target, _this, args) {
      const text = args.length === 1 && i18n.getResource(language, String(ns), args[0])
      return typeof text === 'string' && !text.includes('{{') ? text : Reflect.apply(lookup, undefined, args)
    },
  })
}

/** For a line that belongs to a text of a model: the lookup in that text's language, and its `lang`. */
export function useTranslationOf(text: string) {
  const windows = useLanguage()
  const lang = writtenIn(text) ?? windows
  return { t: i18n.getFixedT(lang), lang }
}

/** The current language, for a component with a copy table of its own. */
export function useLanguage(): Language {
  return languageOf(useCurrentLanguage())
}

function useCurrentLanguage(): string {
  return useSyncExternalStore(onLanguageChange, currentLanguage, currentLanguage)
}

function currentLanguage(): string {
  return i18n.language
}

function onLanguageChange(changed: () => void): () => void {
  i18n.on('languageChanged', changed)
  return () => i18n.off('languageChanged', changed)
}
