/*
 * Checks the two text bundles against each other, and then what lookups in them give. The first
 * group walks the raw trees without any lookup, so a gap shows before a fallback to English could
 * hide it. The second group reads through fixed lookups, which work because importing `./i18n` has
 * already run the set-up.
 */
import { describe, expect, it } from 'vitest'
import { i18n } from './i18n'
import { chinese, english } from './resources'
import type { Texts } from './text-tree'

const en = i18n.getFixedT('en')
const zh = i18n.getFixedT('zh')

/**
 * Flattens a tree to dotted paths: `{ chat: { dot: 'x' } }` gives `[['chat.dot', 'x']]`. The
 * outermost keys are the namespaces, hence 'translation.chat…' below.
 */
function leaves(texts: Texts, path = ''): [key: string, text: string][] {
  return Object.entries(texts).flatMap(([key, node]): [string, string][] =>
    typeof node === 'string' ? [[path + key, node]] : leaves(node, `${path}${key}.`),
  )
}

describe('the bundles', () => {
  it('hold the same keys in both languages, none of them empty', () => {
    const all = [...leaves(english), ...leaves(chinese)]
    const keys = (texts: Texts) => leaves(texts).map(([key]) => key)
    // Arrays are compared in order, so the keys must also stand in the same order.
    expect(keys(chinese)).toEqual(keys(english))
    expect(all.filter(([, text]) => text === '')).toEqual([])
  })

  it('fill in the same values in both languages', () => {
    const inChinese = new Map(leaves(chinese))
    // Order and repeats do not count. `{{product}}` is skipped because the set-up fills it in by
    // default.
    const values = (text = '') => [...new Set(text.match(/\{\{(?!product)\w+\}\}/g))].sort().join()
    const differing = leaves(english).filter(([key, text]) => values(text) !== values(inChinese.get(key)))
    expect(differing.map(([key]) => key)).toEqual(['translation.chat.material.amountWan'])
  })
})

describe('a lookup', () => {
  it('finds flat keys, other namespaces and plural forms', () => {
    expect(en('chat.tpl.more', { n: 3 })).toBe('3 more points ›')
    expect(zh('chat.tpl.more', { n: 3 })).toBe('还有 3 条 ›')
    expect(i18n.getFixedT('zh', 'settings')('about.title')).toBe('关于 Palimore')
    expect(en('chat.stream.rateLimitWait', { n: 1, count: 1 })).toMatch(/about 1 second\.$/)
    expect(en('chat.stream.rateLimitWait', { n: 5, count: 5 })).toMatch(/about 5 seconds\.$/)
  })

  it('speaks English for a language that it does not have', () => {
    expect(i18n.getFixedT('fr')('chat.tier.deep')).toBe('Deep')
  })

  it('keeps the dollar sign before an amount', () => {
    expect(en('chat.auto.spent', { usd: '1.20' })).toBe('about $1.20')
  })

  it.each([
    '<b>&</b>',
    '$t(chat.tier.deep)',
    '{{reason}}',
    '{{product}}',
    '{{- seat}}',
    '$& $1 $$',
    '{{',
    '$t(',
  ])('inserts the value %s as it is', (value) => {
    expect(en('chat.quick.disputedBy', { seat: value, reason: 'why' })).toBe(
      `${value} says this is wrong: why`,
    )
    expect(en('chat.quick.disputedBy', { seat: 'who', reason: value })).toBe(
      `who says this is wrong: ${value}`,
    )
  })

  // The directives matter only to the type checker; at run time the key or the placeholder comes
  // back unchanged.
  it('does not compile for an unknown key or without a value that the text needs', () => {
    // @ts-expect-error: there is no such key
    expect(en('chat.tier.slow')).toBe('chat.tier.slow')
    // @ts-expect-error: the text needs `s`
    expect(en('chat.answer.elapsed', { seconds: 1 })).toBe('{{s}} s')
  })
})
