/*
 * Puts a table into a labelled group that scrolls along the inline axis, with the scroll hook
 * supplying the properties of both the outer viewport and the inner content element. The hook's
 * scroll state feeds back into the viewport, which becomes a tab stop only while there is
 * something to scroll.
 */
import * as stylex from '@stylexjs/stylex'
import type { HTMLAttributes, ReactNode, Ref } from 'react'
import { mergeProps, type KitStyles } from '../../hooks/merge-props.ts'
import { useTranslator } from '../../messages/provider.tsx'
import { useScrollableArea } from '../../scroll/use-scrollable-area.ts'
import { themeProps } from '../../theme/theme-props.ts'

export interface TableScrollWrapperProps {
  /** The table. */
  children: ReactNode
  htmlProps?: HTMLAttributes<HTMLDivElement> & { ref?: Ref<HTMLDivElement> }
  xstyle?: KitStyles
  /**
   * Stands inside the content element, so it scrolls along with the table.
   */
  beforeTable?: ReactNode
  afterTable?: ReactNode
}

const styles = stylex.create({
  viewport: { maxWidth: '100%', minWidth: 0 },
})

/** Lets a table that is wider than its place scroll sideways, by the keyboard too. */
export function TableScrollWrapper({
  children,
  htmlProps = {},
  xstyle,
  beforeTable,
  afterTable,
}: TableScrollWrapperProps) {
  const translate = useTranslator()
  const { getViewportProps, getContentProps, state } = useScrollableArea({
    axis: 'inline',
    keyboardAccess: { owner: 'content' },
    overscroll: 'contain',
  })
  // What remains in `attributes` is spread after the role, label and tab index, so a caller's
  // values replace those defaults.
  const { className, style, ref, ...attributes } = htmlProps
  return (
    <div
      {...getViewportProps({
        role: 'group',
        'aria-label': translate('@velmor.table.label'),
        tabIndex: state.inline.isScrollable ? 0 : undefined,
        ...attributes,
        ref: ref as Ref<HTMLElement>,
        ...mergeProps(themeProps('table-scroll-wrapper'), {}, className, style),
        xstyle: [styles.viewport, xstyle],
      })}
    >
      <div {...getContentProps()}>
        {beforeTable}
        {children}
        {afterTable}
      </div>
    </div>
  )
}
