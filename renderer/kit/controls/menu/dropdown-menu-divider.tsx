import * as stylex from '@stylexjs/stylex'
import { spacing } from '../../tokens.stylex.ts'
import { Divider, type DividerProps } from '../divider/divider.tsx'

const styles = stylex.create({
  row: { marginBlock: spacing[1] },
})

/** The line between two groups of a menu. */
export function DropdownMenuDivider({ xstyle, ...props }: DividerProps) {
  return <Divider {...props} xstyle={[styles.row, xstyle]} />
}
