import { blockRule } from '../css/component-rules.ts'
import { buildFontFamily } from '../scales/font-family.ts'

const LATIN = ['Inter Variable', 'Inter']
const SYSTEM = ['-apple-system', 'sans-serif']

/**
 * What the program ships for other scripts stands behind every list: a text quotes other languages, and the computer may have no
 * face for them. A slice of these is loaded only for a character that nothing before it has.
 */
const withEveryScript = (faces: readonly string[], kind: 'Sans' | 'Serif'): string[] => [
  ...new Set([...faces, ...['SC', 'JP', 'KR', 'Thai'].map((script) => `Noto ${kind} ${script} Variable`)]),
]

/** The program's own words. */
export const INTERFACE = withEveryScript(
  [...LATIN, 'PingFang SC', 'Noto Sans SC Variable', 'Microsoft YaHei', 'Noto Sans CJK SC', ...SYSTEM],
  'Sans',
)

/** The author's words. */
export const MANUSCRIPT = withEveryScript(
  ['Source Serif 4 Variable', 'Noto Serif SC Variable', 'Georgia', 'serif'],
  'Serif',
)

export const CODE = withEveryScript(['Consolas', 'Noto Sans Mono', 'monospace'], 'Sans')

interface Faces {
  interface: readonly string[]
  manuscript: readonly string[]
}

/** What takes the place of the usual faces where a text is in that language. */
const FACES: Record<string, Faces> = {
  // Full-width quotes and dashes, and a Song face for the manuscript.
  zh: {
    interface: ['Han Marks', ...INTERFACE],
    manuscript: [
      'Noto Serif SC Variable',
      'Source Han Serif SC',
      'Songti SC',
      'Noto Serif CJK SC',
      'SimSun',
      'serif',
    ],
  },
  // Behind a Chinese face, Japanese characters would take its forms.
  ja: {
    interface: [...LATIN, 'Hiragino Sans', 'Noto Sans JP Variable', 'Yu Gothic UI', 'Meiryo', ...SYSTEM],
    manuscript: ['Noto Serif JP Variable', 'Hiragino Mincho ProN', 'Yu Mincho', 'serif'],
  },
  ko: {
    interface: [...LATIN, 'Apple SD Gothic Neo', 'Noto Sans KR Variable', 'Malgun Gothic', ...SYSTEM],
    manuscript: ['Source Serif 4 Variable', 'Noto Serif KR Variable', 'serif'],
  },
  // The system's own may have one weight alone.
  th: {
    interface: [...LATIN, 'Noto Sans Thai Variable', 'Leelawadee UI', 'Thonburi', ...SYSTEM],
    manuscript: ['Source Serif 4 Variable', 'Noto Serif Thai Variable', 'serif'],
  },
}

/** The faces follow the language of the text. Theme roots are named too, because each declares the families anew. */
export function languageFontRules(): string {
  const root = ':is([lang], [data-velmor-theme])'
  const others = Object.keys(FACES).map((language) => `:lang(${language})`)
  const rule = (where: string, faces: Faces) =>
    blockRule(`${root}${where}`, [
      ['--font-family-body', buildFontFamily(withEveryScript(faces.interface, 'Sans'))],
      ['--font-family-heading', 'var(--font-family-body)'],
      ['--font-family-manuscript', buildFontFamily(withEveryScript(faces.manuscript, 'Serif'))],
    ])
  return [
    ...Object.entries(FACES).map(([language, faces]) => rule(`:lang(${language})`, faces)),
    rule(`:not(${others.join(', ')})`, { interface: INTERFACE, manuscript: MANUSCRIPT }),
  ].join('\n')
}
