import { blockRule } from '../css/component-rules.ts'
import { buildFontFamily } from '../scales/font-family.ts'

/** The program's own words. */
export const INTERFACE = [
  'Inter Variable',
  'Inter',
  'PingFang SC',
  'Noto Sans SC Variable',
  'Microsoft YaHei',
  'Noto Sans CJK SC',
  '-apple-system',
  'sans-serif',
]

/** The author's words. */
export const MANUSCRIPT = ['Source Serif 4 Variable', 'Noto Serif SC Variable', 'Georgia', 'serif']

const CHINESE_MANUSCRIPT = [
  'Noto Serif SC Variable',
  'Source Han Serif SC',
  'Songti SC',
  'Noto Serif CJK SC',
  'SimSun',
  'serif',
]

/**
 * The faces follow the language of the text: Chinese takes full-width quotes and dashes, and a Song face for
 * the manuscript. Theme roots are named too, because each declares the families anew.
 */
export function languageFontRules(): string {
  const root = ':is([lang], [data-velmor-theme])'
  return [
    blockRule(`${root}:lang(zh)`, [
      ['--font-family-body', buildFontFamily(['Han Marks', ...INTERFACE])],
      ['--font-family-heading', 'var(--font-family-body)'],
      ['--font-family-manuscript', buildFontFamily(CHINESE_MANUSCRIPT)],
    ]),
    blockRule(`${root}:not(:lang(zh))`, [
      ['--font-family-body', buildFontFamily(INTERFACE)],
      ['--font-family-heading', 'var(--font-family-body)'],
      ['--font-family-manuscript', buildFontFamily(MANUSCRIPT)],
    ]),
  ].join('\n')
}
