/** The page is written in English; this is what it says in Chinese. */
import { ownValue } from '../shared/own-value'
import type { Language } from '../shared/question/vocabulary'

const CHINESE: Readonly<Record<string, string>> = {
  Hello: '你好',
  'Hello, {{name}}': '你好，{{name}}',
  'Two models answer, check each other and the web, and give you one answer you can trust.':
    '两个模型各自回答、互相核对并查证网页，给你一个可以信任的答案。',
  'Who answers': '由谁回答',
  Quick: '快速',
  Deep: '深入',
  Single: '单席',
  Appearance: '外观',
  Light: '浅色',
  Dark: '深色',
  'Version {{version}}': '版本 {{version}}',
}

export function inLanguage(language: Language, text: string): string {
  return language === 'zh' ? (ownValue(CHINESE, text) ?? text) : text
}
