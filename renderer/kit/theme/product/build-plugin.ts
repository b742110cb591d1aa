import type { Plugin } from 'vite'
import { productStyles } from './styles.ts'
import { productTheme } from './theme.ts'

/**
 * Writes the product theme into the page stylesheet while the pages are built, in place of
 * `@product-theme;`, and its name into each page. So a page has its colours and sizes before any script runs.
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
    transformIndexHtml: (html) => html.replace('<html', `<html data-velmor-theme="${productTheme.name}"`),
  }
}
