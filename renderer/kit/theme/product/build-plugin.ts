import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'
import { productStyles } from './styles.ts'
import { productTheme } from './theme.ts'

const packages = join(import.meta.dirname, '../../../../node_modules')

/** What goes into the pages as it is, and whose licence asks to go where it goes. */
const BUNDLED = [
  '@fontsource-variable/inter/LICENSE',
  '@fontsource-variable/noto-sans-jp/LICENSE',
  '@fontsource-variable/noto-sans-kr/LICENSE',
  '@fontsource-variable/noto-sans-sc/LICENSE',
  '@fontsource-variable/noto-sans-thai/LICENSE',
  '@fontsource-variable/noto-serif-jp/LICENSE',
  '@fontsource-variable/noto-serif-kr/LICENSE',
  '@fontsource-variable/noto-serif-sc/LICENSE',
  '@fontsource-variable/noto-serif-thai/LICENSE',
  '@fontsource-variable/source-serif-4/LICENSE',
  'elkjs/LICENSE.md',
  'lucide-react/LICENSE',
]

/**
 * Gives the pages the product theme while they are built, so that they have its colours and sizes before any
 * script runs: its styles in place of `@product-theme;`, its name on the root, and the licences beside them.
 * Stands before Tailwind, which reads the token names from the same text.
 */
export function productThemePlugin(): Plugin {
  return {
    name: 'larkspindle:product-theme',
    enforce: 'pre',
    transform: {
      filter: { id: /\/kit\/page\.css$/ },
      handler: (code) => ({ code: code.replace('@product-theme;', () => productStyles()), map: null }),
    },
    generateBundle() {
      for (const licence of BUNDLED) {
        const source = readFileSync(join(packages, licence), 'utf8')
        this.emitFile({ type: 'asset', fileName: `licences/${licence.split('/').at(-2)}.txt`, source })
      }
    },
    transformIndexHtml: (html) => html.replace('<html', `<html data-velmor-theme="${productTheme.name}"`),
  }
}
