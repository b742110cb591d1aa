import * as stylex from '@stylexjs/stylex'
import { color, font, text } from '../tokens.stylex.ts'

/** What stands over the page inherits the text styles of the place where it was declared: a table cell, the end
 * of a row. None of them belongs to it. */
export const overlayReset = stylex.create({
  text: {
    color: color.textPrimary,
    cursor: 'auto',
    fontFamily: font.familyBody,
    fontSize: text.bodySize,
    fontStyle: 'normal',
    fontWeight: text.bodyWeight,
    letterSpacing: 'normal',
    lineHeight: text.bodyLeading,
    textAlign: 'start',
    textTransform: 'none',
    whiteSpace: 'normal',
    '--_section-padding-propagated': 'initial',
  },
})
