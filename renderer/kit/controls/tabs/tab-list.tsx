import * as stylex from '@stylexjs/stylex'
import { useMemo, type HTMLAttributes, type Ref } from 'react'
import { useListFocus } from '../../focus/use-list-focus.ts'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import { useSize, type ControlSize } from '../../hooks/size.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { color, layout as layoutTokens } from '../../tokens.stylex.ts'
import { TabListContext } from './tab-list-context.ts'

export interface TabListProps
  extends StyledProps, Omit<HTMLAttributes<HTMLElement>, 'className' | 'style' | 'onChange'> {
  value: string
  onChange: (value: string) => void
  size?: ControlSize
  layout?: 'hug' | 'fill'
  /** Draws a line under the whole strip, on which the chosen tab stands. */
  hasDivider?: boolean
  /** With "tablist" the tabs swap panels in place. Otherwise the strip leads to views, and is a landmark. */
  role?: 'tablist' | 'navigation' | 'group'
  ref?: Ref<HTMLElement>
}

const styles = stylex.create({
  strip: { display: 'flex', alignItems: 'stretch', minWidth: 0 },
  divided: {
    borderBlockEndWidth: layoutTokens.borderWidth,
    borderBlockEndStyle: 'solid',
    borderBlockEndColor: color.border,
  },
})

/**
 * A strip of tabs with one Tab stop: the chosen one, or the first while none is. Arrow keys move between the
 * tabs; Enter or Space chooses.
 */
export function TabList({
  value,
  onChange,
  size: ownSize,
  layout = 'hug',
  hasDivider = false,
  role = 'navigation',
  onKeyDown,
  onFocus,
  xstyle,
  className,
  style,
  ref,
  children,
  ...attributes
}: TabListProps) {
  const size = useSize(ownSize, 'md')
  const pattern = role === 'tablist' ? 'tabs' : 'navigation'
  const { listRef, handleKeyDown, handleFocus } = useListFocus<HTMLElement>({
    itemSelector: '[data-tab-value]',
    hasRovingTabIndex: true,
    wrap: true,
    orientation: 'horizontal',
  })
  const mergedRef = useMergedRefs(ref, listRef)
  const settings = useMemo(
    () => ({ value, onChange, size, layout, pattern }) as const,
    [value, onChange, size, layout, pattern],
  )
  return (
    <div
      {...attributes}
      ref={mergedRef}
      role={role}
      onKeyDown={(event) => {
        onKeyDown?.(event)
        handleKeyDown(event)
      }}
      onFocus={(event) => {
        onFocus?.(event)
        handleFocus(event)
      }}
      {...mergeProps(
        themeProps('tab-list', { size, layout }),
        stylex.props(styles.strip, hasDivider && styles.divided, xstyle),
        className,
        style,
      )}
    >
      <TabListContext value={settings}>{children}</TabListContext>
    </div>
  )
}
