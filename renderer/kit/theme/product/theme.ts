import { defineTheme, type ThemeDefinition } from '../definition.ts'
import { buildFontFamily } from '../scales/font-family.ts'
import { colors } from '../tokens/colors.ts'
import { CODE, INTERFACE, MANUSCRIPT } from './fonts.ts'
import { localTokens } from './local-tokens.ts'

/** The look of Larkspindle. Its CSS is written into the page stylesheet when the pages are built. */
export const productTheme: ThemeDefinition = {
  ...defineTheme({
    name: 'larkspindle',
    typography: {
      scale: { base: 14, ratio: 1.2 },
      body: { fallbacks: INTERFACE },
      code: {
        family: 'SFMono-Regular',
        fallbacks: CODE,
      },
    },
    motion: { fast: 120, medium: 240, slow: 600, ratio: 0.75 },
    tokens: {
      ...colors,
      '--font-family-manuscript': buildFontFamily(MANUSCRIPT),
      '--focus-outline-offset': '2px',
      '--radius-inner': '4px',
      '--radius-element': '6px',
      '--radius-container': '10px',
      '--radius-page': '14px',
      '--radius-chat': '14px',
    },
    localTokens,
    adaptations: {
      rules: [{ when: { motion: 'reduce' }, value: { motion: { fast: 0, medium: 0, slow: 0 } } }],
    },
    components: {
      dialog: { base: { padding: 'var(--spacing-6)' } },
      'progress-bar': { base: { '--color-background-muted': 'var(--color-track)' } },
      'progress-bar-track': { base: { height: 'var(--spacing-1-5)' } },
      switch: { base: { '--color-background-gray': 'var(--color-border-emphasized)' } },
      // Its words line up with those of the text inputs above and below.
      'text-area': {
        base: { '--_textarea-inline-padding': 'calc(var(--spacing-2) + var(--spacing-0-5))' },
      },
      'text-area-control': {
        'textVariant:code': { fontFamily: 'var(--font-family-code)' },
        'autoSize:true': {
          fieldSizing: 'content',
          minHeight: 'calc(4lh + var(--spacing-2))',
          maxHeight: 'min(12lh + var(--spacing-2), 40dvh)',
          overflowY: 'auto',
          resize: 'none',
        },
        'autoSize:short': {
          fieldSizing: 'content',
          minHeight: 'calc(2lh + var(--spacing-2))',
          maxHeight: 'min(8lh + var(--spacing-2), 30dvh)',
          overflowY: 'auto',
          resize: 'none',
        },
      },
    },
  }),
  __built: true,
}
