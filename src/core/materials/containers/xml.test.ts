/*
 * Pins down how the XML readers treat odd or malformed markup, using strings written in place.
 * Decoding, scanning and start-tag parsing are step generators, so `runSteps` carries them to
 * their result; the tokenizer is a plain generator and is spread into an array.
 */
import { describe, expect, it } from 'vitest'
import { runSteps } from '../../tasks/steps'
import { elements, textRuns } from './xml-elements'
import { parseStartTag, rootElement } from './xml-start-tag'
import { assertNoDoctype, decodeXml, XmlDeadlineError } from './xml-text'
import { xmlTokens } from './xml-tokens'

describe('XML text', () => {
  it('expands references once, and nothing that is not predefined', () => {
    // Each stays for its own reason: beyond 0x10ffff, a capital X, a name that is not predefined,
    // no semicolon.
    const kept = '&#x110000;&#X41;&nbsp;&amp'
    expect(runSteps(decodeXml(`&amp;lt;&#x1F600;&#65;${kept}`))).toBe(`&lt;😀A${kept}`)
    // In these 280,000 characters, a cut inside a reference would leave it unexpanded.
    expect(runSteps(decodeXml('a&quot;'.repeat(40_000)))).toBe('a"'.repeat(40_000))
  })

  it('finds a declaration wherever a long search pauses', () => {
    // The declaration begins five characters after `at`, so it is moved across offset 65,536.
    // Standing in a comment and in lower case does not excuse it.
    for (let at = 65_520; at < 65_540; at++) {
      const xml = `${'x'.repeat(at)}<!-- <!doctype a> -->${'x'.repeat(5_000)}`
      expect(() => runSteps(assertNoDoctype(xml, 'a.xml'))).toThrow('a.xml: DOCTYPE/ENTITY not allowed')
    }
  })
})

describe('the element scanner', () => {
  it.each([
    ['<w:p>a</w:p><w:pPr>x</w:pPr><p:sp>x</p:sp><a:p k="1">b</a:p><p/>', ['a', 'b', undefined]],
    ['<p>a<p>b</p>c</p>', ['a<p>b']],
    ['<w:p>a</w:p ><p>b</p>', ['', 'b']],
    ['<p>a</p><a:p>b</p></a:p><p>c</p>', ['a', 'b</p>', 'c']],
    ['<p k=1>a</p><p k=">">b</p>', ['b']],
  ])('reads the inner texts of %s', (xml, inners) => {
    expect(runSteps(elements(xml, 'p', { withInner: true })).map((tag) => tag.inner)).toEqual(inners)
  })

  it('parses a start tag', () => {
    // The later `a` wins, and `end` lies just behind the ">" at 27.
    expect(runSteps(parseStartTag(`.<w:p a="1" / b a = '&lt;' >.`, 1))).toEqual({
      qname: 'w:p',
      prefix: 'w',
      local: 'p',
      attributes: new Map([
        ['a', '<'],
        ['b', ''],
      ]),
      selfClosing: true,
      start: 1,
      end: 28,
    })
  })

  it.each([
    ['\ufeff<?xml version="1.0"?>\n<!-- <b> --><w:a xmlns="x" xmlns:w="y">', 'y'],
    ['<a>', ''],
    ['<!DOCTYPE a><a>', undefined],
    ['<!-- <a>', undefined],
  ])('finds the namespace of the root of %s', (xml, namespace) => {
    expect(runSteps(rootElement(xml))?.namespace).toBe(namespace)
  })

  it('looks at the clock at every 1024th step', () => {
    expect(runSteps(textRuns('<t>a</t>'.repeat(1_023), 0))).toHaveLength(1_023)
    expect(() => runSteps(textRuns('<t>a</t>'.repeat(1_024), 0))).toThrow(XmlDeadlineError)
  })
})

describe('the tokenizer', () => {
  it.each([
    ['a < b>c', ['a ', 'c']],
    [
      '<?x?><a b=1 c d = ">&lt;"/><!-- <b> -->&amp;<![CDATA[&amp;]]></a>',
      ['<a d=></>', '&', '&amp;', '</a>'],
    ],
    ['<a>b<c d=">e', ['<a>', 'b']],
  ])('reads %s', (xml, expected) => {
    const shown = [...xmlTokens(xml)].map(({ close, self, name, attrs, text }) => {
      const written = [...attrs].map(([key, value]) => ` ${key}=${value}`).join('')
      return name === '#text' ? text : `<${close ? '/' : ''}${name}${written}${self ? '/' : ''}>`
    })
    // Empty texts are only pauses, and how many come is no part of the result.
    expect(shown.filter(Boolean)).toEqual(expected)
  })
})
