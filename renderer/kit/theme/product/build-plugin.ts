import type { Plugin } from 'vite'
import { productStyles } from './styles.ts'

/**
 * Writes the product theme into the page stylesheet while the pages are built, in place of
 * `@product-theme;`. So a page has its colours and sizes before any script runs. Stands before Tailwind,
 * which reads the token names from the same text.
 */
export function productTheme(): Plugin {
  return {
    name: 'larkspindle:product-theme',
    enforce: 'pre',
    transform: {
      filter: { id: /\/kit\/page\.css$/ },
      handler: (code) => ({ code: code.replace('@product-theme;', () => productStyles()), map: null }),
    },
  }
}
