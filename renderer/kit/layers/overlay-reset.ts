import * as stylex from '@stylexjs/stylex'
import { color, font, spacing, text } from '../tokens.stylex.ts'

/** What stands over the page inherits from the place where it was declared: the type of a table cell, the end of a
 * row that shows only under the pointer. None of that belongs to it. */
export const overlayReset = stylex.create({
  base: {
    color: color.textPrimary,
    cursor: 'auto',
    fontFamily: font.familyBody,
    fontSize: text.bodySize,
    fontStyle: 'normal',
    fontWeight: text.bodyWeight,
    letterSpacing: 'normal',
    lineHeight: text.bodyLeading,
    pointerEvents: 'auto',
    textAlign: 'start',
    textIndent: spacing[0],
    textTransform: 'none',
    visibility: 'visible',
    whiteSpace: 'normal',
    '--_section-padding-propagated': 'initial',
  },
})
