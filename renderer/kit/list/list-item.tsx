/*
 * Renders one list row as an `li` by giving Item the density, marker and dividers that the
 * surrounding List put into ListContext. The numbers of a decimal list are a CSS counter: List
 * resets it, each row with a marker style raises it, and Marker prints it.
 */
import * as stylex from '@stylexjs/stylex'
import { useContext } from 'react'
import { mergeProps } from '../hooks/merge-props.ts'
import { themeProps } from '../theme/theme-props.ts'
import { color, layout, radius, spacing, text } from '../tokens.stylex.ts'
import { Item, type ItemProps } from './item.tsx'
import { ListContext, type ListSettings } from './list-context.ts'

/**
 * The list decides these three. The caller's props are spread after them in ListItem, so a value
 * let through here would win.
 */
export type ListItemProps = Omit<ItemProps, 'as' | 'density' | 'marker'>

/**
 * The first row has no divider because a divided List draws its own outer borders. The bullet's
 * top margin is half of what one line leaves beside the mark: a 16px font, a leading of 1.5 and a
 * 6px mark give (24 - 6) / 2 = 9px.
 */
const styles = stylex.create({
  counted: { counterIncrement: 'velmor-list' },
  divided: {
    borderBlockStartWidth: { default: layout.borderWidth, ':first-child': spacing[0] },
    borderBlockStartStyle: 'solid',
    borderBlockStartColor: color.border,
  },
  embedded: { borderRadius: radius.none },
  bullet: {
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'center',
    alignSelf: 'baseline',
    flexShrink: 0,
    width: spacing[4],
    marginBlockStart: `calc((1em * ${text.bodyLeading} - ${spacing['1_5']}) / 2)`,
  },
  circle: {
    boxSizing: 'border-box',
    width: spacing['1_5'],
    height: spacing['1_5'],
    borderRadius: '50%',
  },
  filled: { backgroundColor: color.textPrimary },
  open: { borderWidth: layout.borderWidth, borderStyle: 'solid', borderColor: color.textPrimary },
  number: {
    alignSelf: 'baseline',
    flexShrink: 0,
    width: spacing[4],
    color: color.textPrimary,
    fontSize: text.bodySize,
    lineHeight: text.bodyLeading,
    '::before': { content: 'counter(velmor-list) "."' },
  },
})

function Marker({ listStyle }: { listStyle: ListSettings['listStyle'] }) {
  if (listStyle === 'none') return null
  // The span stays empty; its `::before` prints the counter, which the enclosing `li` has already
  // raised.
  if (listStyle === 'decimal') return <span {...stylex.props(styles.number)} />
  return (
    <span {...stylex.props(styles.bullet)}>
      <span {...stylex.props(styles.circle, listStyle === 'disc' ? styles.filled : styles.open)} />
    </span>
  )
}

/** One row of a list. Without `onClick`, `href` or `interactiveRef` it only shows something. */
export function ListItem({ isSelected, isDisabled, xstyle, className, style, ...props }: ListItemProps) {
  const { density, hasDividers, listStyle } = useContext(ListContext)
  const themed = themeProps('list-item', {
    selected: isSelected ? 'selected' : null,
    disabled: isDisabled ? 'disabled' : null,
  })
  // The caller's `xstyle` comes last, so it can override the divider and the square corners.
  return (
    <Item
      as="li"
      marker={<Marker listStyle={listStyle} />}
      density={density}
      isSelected={isSelected}
      isDisabled={isDisabled}
      {...props}
      {...mergeProps(themed, {}, className, style)}
      xstyle={[
        listStyle !== 'none' && styles.counted,
        hasDividers && styles.divided,
        hasDividers && styles.embedded,
        xstyle,
      ]}
    />
  )
}
