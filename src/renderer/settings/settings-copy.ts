/** The texts of the key fields, the spend cap card and the seat pickers that stand outside the translation. */
import { ownValue } from '../../shared/basics/own-value'
import type { Language } from '../../shared/question/vocabulary'
import { useLanguage } from '../texts/i18n'

/**
 * `satisfies` makes the type check fail when an entry lacks a language, while `as const` keeps the
 * exact texts. Placeholder names are not checked: they must be the same in both languages and
 * match what the callers pass, such as `min` and `max` for `keyLength`. In `capEffective` the
 * first dollar sign is plain text, so the value '5.00' gives '$5.00 per question'.
 */
const SETTINGS_COPY = {
  keyLength: {
    en: 'Enter an API key from {{min}} to {{max}} characters.',
    zh: '请输入 {{min}} 到 {{max}} 个字符的 API 密钥。',
  },
  isSet: { en: 'Set', zh: '已设置' },
  notSet: { en: 'Not set', zh: '未设置' },
  detecting: { en: 'Detecting…', zh: '检测中…' },
  enterKey: { en: 'Enter API key', zh: '输入 API 密钥' },
  replaceKey: { en: 'Enter a replacement key', zh: '输入替换密钥' },
  saveKey: { en: 'Save', zh: '保存' },
  savingKey: { en: 'Saving…', zh: '保存中…' },
  clearKey: { en: 'Clear', zh: '清除' },
  clearingKey: { en: 'Clearing…', zh: '清除中…' },
  keyLabel: { en: '{{vendor}} API key', zh: '{{vendor}} API 密钥' },
  saveFailed: {
    en: "Couldn't save this API key. Your entry is still here; try again.",
    zh: '无法保存此 API 密钥。输入内容仍保留在这里，请重试。',
  },
  clearFailed: { en: "Couldn't clear this API key. Try again.", zh: '无法清除此 API 密钥，请重试。' },
  statusRefreshFailed: {
    en: "The key was saved, but its status couldn't be refreshed. Reopen Settings › API keys to check it.",
    zh: '密钥已保存，但无法刷新其状态。请重新打开 设置 › API 密钥 进行检查。',
  },
  clearStatusRefreshFailed: {
    en: "The key was cleared, but its status couldn't be refreshed. Reopen Settings › API keys to check it.",
    zh: '密钥已清除，但无法刷新其状态。请重新打开 设置 › API 密钥 进行检查。',
  },
  keychainHint: {
    en: 'Keys are encrypted (macOS Keychain backed) and never displayed after saving.',
    zh: '密钥加密（macOS Keychain 支持），保存后不再显示。',
  },
  systemKeychainHint: {
    en: 'Keys are encrypted (backed by the system keychain) and never displayed after saving.',
    zh: '密钥加密（系统钥匙串支持），保存后不再显示。',
  },
  keyFileHint: {
    en: 'Keys are encrypted and never displayed after saving. This system offers no keychain, so only file permissions protect the encryption key.',
    zh: '密钥会加密，保存后不再显示。这个系统没有可用的钥匙串，加密所用的密钥只靠文件权限保护。',
  },
  encryptedHint: {
    en: 'Keys are encrypted and never displayed after saving.',
    zh: '密钥会加密，保存后不再显示。',
  },
  keyHint: { en: 'The key comes from {{platform}}.', zh: '密钥在 {{platform}} 获取。' },
  compatibleHint: {
    en: '{{product}} runs through its Anthropic-compatible endpoint ({{endpoint}}). The key comes from {{platform}}.',
    zh: '{{product}} 通过其 Anthropic 兼容端点（{{endpoint}}）运行，密钥在 {{platform}} 获取。',
  },
  capTitle: { en: 'Spend cap per question (API seats)', zh: '每题花费上限（API 席）' },
  capHint: {
    en: "When an API seat's spend on a question, estimated at list price, reaches this amount, that question is paused (the actual spend can run slightly over); if you choose Continue, it can go past this amount. Each follow-up starts counting from zero again. A model without a known price is counted as dearer than every listed one. Default $2; override per vendor below.",
    zh: '某个 API 席在一个问题上按公开价目估算的花费达到这个金额时，这个问题会暂停（实际花费可能略超）；你点「继续」后可超过这个金额。每次追问都从 0 重新计算。没有已知价格的型号，按比所有已列型号都贵来计算。默认 2 美元；可在下方按厂家覆盖。',
  },
  capDefault: { en: 'Default cap', zh: '默认上限' },
  capDefaultPlaceholder: { en: 'default', zh: '默认' },
  // biome-ignore lint/suspicious/noTemplateCurlyInString: a dollar sign before a placeholder
  capEffective: { en: '${{value}} per question', zh: '每题 ${{value}}' },
  capInvalid: {
    en: 'Enter an amount between 0 and {{max}} dollars.',
    zh: '请输入 0 到 {{max}} 美元之间的金额。',
  },
  capZero: {
    en: 'A cap of 0 would pause every question before it begins. Enter at least 0.01 dollars.',
    zh: '上限为 0 时，每个问题都会在开始前暂停。请至少输入 0.01 美元。',
  },
  capSaved: { en: 'Saved', zh: '已保存' },
  auto: { en: 'Agent default', zh: '智能体默认' },
  defaultModel: { en: 'Default model', zh: '默认模型' },
} as const satisfies Record<string, Record<Language, string>>

/**
 * Derived from the table, so renaming or removing an entry turns its remaining uses into type
 * errors.
 */
export type SettingsCopyKey = keyof typeof SETTINGS_COPY

/**
 * Values are strings, so the caller decides how a number looks: the card passes an amount through
 * `toFixed(2)`, and the key field formats its upper bound for the language.
 */
type SettingsCopy = (key: SettingsCopyKey, values?: Readonly<Record<string, string>>) => string

/**
 * Needs no hook, so a component that already holds the language can call it directly, as the key
 * field does.
 */
export function settingsCopy(language: Language): SettingsCopy {
  // A placeholder without a value stays in the text as it stands, braces included. Values that a
  // text does not use are ignored, which lets the key field pass its bounds with whichever failure
  // text it shows. The replacement is a function because a replacement string would give '$'
  // sequences inside a value a special meaning; here they are inserted as they are.
  return (key, values = {}) =>
    SETTINGS_COPY[key][language].replace(
      /\{\{(\w+)\}\}/g,
      (whole, name: string) => ownValue(values, name) ?? whole,
    )
}

/**
 * A hook, so it must be called at the top level of a component or of another hook. Each call
 * returns a new function; as a dependency of an effect it would make that effect run again after
 * every render.
 */
export function useSettingsCopy(): SettingsCopy {
  return settingsCopy(useLanguage())
}
