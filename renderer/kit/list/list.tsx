/*
 * Renders rows in an `ol` for decimal lists and a `ul` otherwise, and shares density, dividers and
 * marker style with them through ListContext. Native markers are switched off, so for any style
 * but none the list resets a CSS counter that its rows raise. A header, if shown, stands before
 * the list element and names it by id.
 */
import * as stylex from '@stylexjs/stylex'
import { useId, useMemo, type HTMLAttributes, type ReactNode, type Ref } from 'react'
import { isShown } from '../hooks/is-shown.ts'
import { mergeProps, type StyledProps } from '../hooks/merge-props.ts'
import { themeProps } from '../theme/theme-props.ts'
import { color, layout, spacing } from '../tokens.stylex.ts'
import { ListContext, type ListSettings } from './list-context.ts'

interface ListProps
  extends StyledProps, Partial<ListSettings>, Omit<HTMLAttributes<HTMLElement>, 'className' | 'style'> {
  /** Shown above the list; it also names it. */
  header?: ReactNode
  /** The first number of a decimal list. */
  start?: number
  /**
   * Goes to the `ol` or `ul`, even when a header puts a wrapper around it.
   */
  ref?: Ref<HTMLElement>
}

const styles = stylex.create({
  base: { margin: spacing[0], padding: spacing[0], listStyle: 'none' },
  divided: {
    borderBlockWidth: layout.borderWidth,
    borderBlockStyle: 'solid',
    borderBlockColor: color.border,
  },
  counter: { counterReset: 'velmor-list' },
  counterFrom: (reset: string) => ({ counterReset: reset }),
  column: { display: 'flex', flexDirection: 'column' },
  header: { marginBlockEnd: spacing[2] },
})

/** Rows that share a density, dividers and markers. */
export function List({
  density = 'balanced',
  hasDividers = false,
  listStyle = 'none',
  header,
  start,
  xstyle,
  className,
  style,
  ref,
  ...attributes
}: ListProps) {
  const headerId = useId()
  // Kept while the three values are the same, so that a new render of the list does not by itself
  // update every reader of the context.
  const settings = useMemo(() => ({ density, hasDividers, listStyle }), [density, hasDividers, listStyle])
  const hasHeader = isShown(header)
  const isOrdered = listStyle === 'decimal'
  // A start of 1 counts as none. Rows raise the counter before they print it, so it is reset to
  // one less: start 5 resets to 4 and the first row shows 5.
  const firstNumber = start === undefined || start === 1 ? undefined : start
  // The caller's attributes are spread last, so a `role` or `aria-labelledby` given to the list
  // replaces the one set here.
  const props = {
    // Without native markers some browsers no longer call it a list.
    role: 'list',
    'aria-labelledby': hasHeader ? headerId : undefined,
    ...mergeProps(
      themeProps('list', { density, listStyle }),
      stylex.props(
        styles.base,
        hasDividers && styles.divided,
        listStyle !== 'none' &&
          (firstNumber === undefined ? styles.counter : styles.counterFrom(`velmor-list ${firstNumber - 1}`)),
        xstyle,
      ),
      className,
      style,
    ),
    ...attributes,
  }
  const list = isOrdered ? (
    <ol ref={ref as Ref<HTMLOListElement>} start={firstNumber} {...props} />
  ) : (
    <ul ref={ref as Ref<HTMLUListElement>} {...props} />
  )
  return (
    <ListContext value={settings}>
      {hasHeader ? (
        <div {...stylex.props(styles.column)}>
          <div id={headerId} {...stylex.props(styles.header)}>
            {header}
          </div>
          {list}
        </div>
      ) : (
        list
      )}
    </ListContext>
  )
}
