import * as stylex from '@stylexjs/stylex'
import { color, font, spacing, text } from '../../tokens.stylex.ts'

/** What checkboxes and radio buttons share: a native input, invisible, over the drawn indicator. */
export const choiceStyles = stylex.create({
  column: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'flex-start',
    gap: spacing[1],
    minWidth: 0,
    position: 'relative',
  },
  row: { display: 'flex', alignItems: 'flex-start', gap: spacing[2], minWidth: 0 },
  // As high as one line of the label, so that the indicator stands beside the first.
  indicatorBox: {
    position: 'relative',
    display: 'inline-flex',
    alignItems: 'center',
    justifyContent: 'center',
    flexShrink: 0,
    height: `calc(${text.bodySize} * ${text.bodyLeading})`,
  },
  input: {
    position: 'absolute',
    top: '50%',
    left: '50%',
    width: { default: '100%', '@media (pointer: coarse)': spacing[6] },
    height: { default: '100%', '@media (pointer: coarse)': spacing[6] },
    margin: spacing[0],
    opacity: 0,
    transform: 'translate(-50%, -50%)',
    cursor: 'default',
  },
  label: { fontWeight: font.weightNormal },
  smallLabel: {
    fontSize: text.supportingSize,
    // Keeps the words on the line of the indicator.
    lineHeight: `calc(${text.bodySize} * ${text.bodyLeading})`,
  },
})

export const indicatorBoxSizes = stylex.create({
  sm: { minWidth: `calc(${spacing[3]} + ${spacing['0_5']})` },
  md: { minWidth: spacing[4] },
  lg: { minWidth: spacing[5] },
})

export const spinnerStyles = stylex.create({
  small: { '--spinner-diameter': spacing[2], '--spinner-stroke-width': '1px' },
  onPaper: { color: color.textSecondary },
})
