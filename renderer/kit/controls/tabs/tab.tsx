/*
 * Draws one entry of a tab strip as a button, a link, or a link without an address when it is
 * disabled. The surrounding `TabList` supplies the chosen value, the size, the layout and the
 * pattern, and from these the tab derives its role, its ARIA state and its place in the Tab order.
 * A click runs the caller's handler first and then reports the tab's value to the list; the tab
 * keeps no choice of its own. Properties and content are built once and shared by all three forms.
 */
import * as stylex from '@stylexjs/stylex'
import {
  useRef,
  type ElementType,
  type HTMLAttributes,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  type Ref,
} from 'react'
import { EnvironmentLink } from '../../button/link.tsx'
import { focusOutlineProps } from '../../focus/outline.ts'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { renderIconSlot, type IconSlot } from '../../icon/icon.tsx'
import { devWarn } from '../../messages/development.ts'
import { showWholeWhenCutOff } from '../../text/cut-off.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { color, duration, font, layout, radius, size as sizes, spacing, text } from '../../tokens.stylex.ts'
import { useTabList } from './tab-list-context.ts'
import { tabScope } from './tab-scope.stylex.ts'

interface TabProps extends StyledProps, Omit<HTMLAttributes<HTMLElement>, 'className' | 'style'> {
  /**
   * Compared with the list's value to find the chosen tab, so it has to be unique in its strip:
   * two tabs with the same value would both be shown as chosen and both be Tab stops.
   */
  value: string
  label: string
  /**
   * The label then becomes the `aria-label`, ahead of one passed by the caller, so a tab with only
   * an icon keeps its name.
   */
  isLabelHidden?: boolean
  /** Makes the entry a link; only in a strip that swaps no panels. */
  href?: string
  /** The panel that the tab shows, in a strip that swaps panels. */
  panelId?: string
  icon?: IconSlot
  /** Shown in place of the icon while the tab is chosen. */
  selectedIcon?: IconSlot
  endContent?: ReactNode
  as?: ElementType
  ref?: Ref<HTMLElement>
}

/**
 * The tab is positioned because the hover fill and the indicator are placed against it. The label
 * and the end content are positioned as well, since they would otherwise be painted beneath the
 * fill, which comes before them in the document.
 */
const styles = stylex.create({
  tab: {
    position: 'relative',
    display: 'inline-flex',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing['1_5'],
    boxSizing: 'border-box',
    // Where there is no room for all of them, their words are cut off.
    minWidth: 0,
    borderStyle: 'none',
    borderRadius: radius.element,
    backgroundColor: 'transparent',
    color: { default: color.textSecondary, ':hover': color.textPrimary },
    fontFamily: font.familyBody,
    fontWeight: font.weightNormal,
    lineHeight: text.bodyLeading,
    textDecorationLine: 'none',
    whiteSpace: 'nowrap',
    cursor: 'default',
    outlineOffset: `calc(${spacing['0_5']} * -1)`,
  },
  selected: { color: color.textPrimary, fontWeight: font.weightSemibold },
  disabled: { color: color.textDisabled },
  fill: { flexGrow: 1, flexBasis: 0 },
  // Smaller than the tab, so that neighbours do not touch.
  hover: {
    position: 'absolute',
    insetInline: spacing[1],
    borderRadius: radius.element,
    backgroundColor: {
      default: 'transparent',
      [stylex.when.ancestor(':hover', tabScope)]: color.overlayHover,
    },
    pointerEvents: 'none',
  },
  label: { display: 'inline-grid', position: 'relative', minWidth: 0 },
  words: { gridArea: '1 / 1', overflow: 'hidden', textOverflow: 'ellipsis' },
  // Holds the place of the bolder words, so that choosing a tab moves none of the others.
  widest: {
    fontWeight: font.weightSemibold,
    visibility: 'hidden',
    pointerEvents: 'none',
    userSelect: 'none',
  },
  end: { display: 'inline-flex', alignItems: 'center', flexShrink: 0, position: 'relative' },
  indicator: {
    position: 'absolute',
    insetInline: spacing[3],
    bottom: 'var(--_tab-indicator-bottom, -1px)',
    height: spacing['0_5'],
    borderRadius: radius.full,
    backgroundColor: 'transparent',
    opacity: 0,
    pointerEvents: 'none',
    transitionProperty: 'opacity, background-color',
    transitionDuration: { default: duration.fast, '@media (prefers-reduced-motion: reduce)': '0s' },
    transitionTimingFunction: layout.easeStandard,
  },
  shownIndicator: { backgroundColor: color.accent, opacity: 1 },
})

/**
 * The inline padding is the same in all sizes and equals the inset of the indicator, so the line
 * spans the content of the tab. A change to one needs the other.
 */
const tabSizes = stylex.create({
  sm: { height: sizes.elementMd, paddingInline: spacing[3], fontSize: font.sizeSm },
  md: { height: sizes.elementLg, paddingInline: spacing[3], fontSize: text.bodySize },
  lg: { height: spacing[12], paddingInline: spacing[3], fontSize: text.bodySize },
})

/**
 * Only a height is needed: with no top or bottom set, the absolute fill keeps its static place,
 * which `alignItems` of the tab centres.
 */
const hoverSizes = stylex.create({
  sm: { height: spacing[6] },
  md: { height: spacing[7] },
  lg: { height: spacing[8] },
})

/** One entry of a `TabList`. */
export function Tab({
  value,
  label,
  isLabelHidden = false,
  href,
  panelId,
  icon,
  selectedIcon,
  endContent,
  as,
  onClick,
  onPointerEnter,
  xstyle,
  className,
  style,
  ref,
  'aria-disabled': ariaDisabled,
  'aria-controls': ariaControls,
  ...attributes
}: TabProps) {
  const list = useTabList()
  // Stays null while the label is hidden or empty, hence the check before it is used.
  const wordsRef = useRef<HTMLSpanElement>(null)
  const isSelected = list.value === value
  const isTab = list.pattern === 'tabs'
  // An empty string still counts as an address. In a strip that swaps panels the address is
  // ignored and the tab is a button.
  const isLink = href !== undefined && !isTab
  // React accepts the attribute as a boolean or as a string, so both spellings are recognised.
  const isDisabled = ariaDisabled === true || ariaDisabled === 'true'
  const shownIcon = isSelected ? (selectedIcon ?? icon) : icon
  warnOfMisuse({ isTab, href, panelId, ariaControls })

  // `aria-disabled` only describes the state; the browser still sends clicks. So a disabled tab
  // stops here, before the caller's handler and the list hear of it.
  function handleClick(event: MouseEvent<HTMLElement>) {
    if (isDisabled) {
      event.preventDefault()
      return
    }
    // The caller comes first, so that its `preventDefault` can hold the choice back. On a link
    // that also keeps the browser from following it.
    onClick?.(event)
    if (!event.defaultPrevented) list.onChange(value)
  }

  function handlePointerEnter(event: PointerEvent<HTMLElement>) {
    onPointerEnter?.(event)
    // A title passed by the caller is left alone.
    if (wordsRef.current && attributes.title === undefined) showWholeWhenCutOff(event, wordsRef.current)
  }

  // Chosen is said with `aria-selected` for a tab and with `aria-current` otherwise. The latter is
  // left out when the tab is not chosen, while `aria-selected` is written as false.
  const pattern = isTab
    ? { role: 'tab', 'aria-selected': isSelected, 'aria-controls': panelId ?? ariaControls }
    : { 'aria-current': isSelected || undefined, 'aria-controls': ariaControls }
  // The order counts: what is computed here overrides the caller's attributes, such as `tabIndex`.
  // When no tab is chosen all of them get -1, and the focus handling of the list makes the first
  // one the stop. `tabScope` is left off a disabled tab, which keeps its hover fill from showing.
  const props = {
    ...attributes,
    ...pattern,
    'aria-label': isLabelHidden ? label : attributes['aria-label'],
    'aria-disabled': isDisabled || undefined,
    'data-velmor-edge-comp': '',
    'data-tab-value': value,
    tabIndex: isSelected ? 0 : -1,
    onClick: handleClick,
    onPointerEnter: handlePointerEnter,
    ...mergeProps(
      themeProps('tab', { selected: isSelected ? 'selected' : null }),
      focusOutlineProps.focusVisible(
        styles.tab,
        tabSizes[list.size],
        list.layout === 'fill' && styles.fill,
        isSelected && styles.selected,
        isDisabled ? styles.disabled : tabScope,
        xstyle,
      ),
      className,
      style,
    ),
  }

  // The words stand twice in one grid cell, and the hidden, bolder copy sets its width. Only the
  // visible copy carries the ref, because that is the one that may be cut off.
  const content = (
    <>
      <span aria-hidden="true" {...stylex.props(styles.hover, hoverSizes[list.size])} />
      {renderIconSlot(shownIcon, { size: 'md' })}
      {!isLabelHidden && label !== '' && (
        <span {...stylex.props(styles.label)}>
          <span ref={wordsRef} {...stylex.props(styles.words)}>
            {label}
          </span>
          <span aria-hidden="true" {...stylex.props(styles.words, styles.widest)}>
            {label}
          </span>
        </span>
      )}
      {endContent !== undefined && <span {...stylex.props(styles.end)}>{endContent}</span>}
      <span
        {...mergeProps(
          themeProps('tab-indicator', { selected: isSelected ? 'selected' : null }),
          stylex.props(styles.indicator, isSelected && styles.shownIndicator),
        )}
      />
    </>
  )

  // `type="button"` keeps a tab inside a form from submitting it.
  if (!isLink) {
    return (
      <button ref={ref as Ref<HTMLButtonElement>} type="button" {...props}>
        {content}
      </button>
    )
  }
  // Without an address there is nothing to follow, by any key or button of the mouse.
  if (isDisabled) {
    // An anchor without `href` is no link to assistive technology, so the role is stated.
    // `tabIndex` keeps it reachable by keyboard.
    return (
      <a ref={ref as Ref<HTMLAnchorElement>} role="link" {...props}>
        {content}
      </a>
    )
  }
  // The only form that uses `as`; a button and a disabled link ignore it.
  return (
    <EnvironmentLink as={as} ref={ref} {...props} href={href}>
      {content}
    </EnvironmentLink>
  )
}

interface Usage {
  isTab: boolean
  href?: string
  panelId?: string
  ariaControls?: string
}

/**
 * The checks are independent: a tab in a tablist with an `href` and no panel warns twice.
 * `aria-controls` is accepted in place of `panelId`.
 */
function warnOfMisuse({ isTab, href, panelId, ariaControls }: Usage) {
  if (isTab && href !== undefined) {
    devWarn('Tab', 'href is ignored in a tablist: a tab swaps a panel in place.')
  }
  if (isTab && panelId === undefined && ariaControls === undefined) {
    devWarn('Tab', 'A tab in a tablist controls a panel. Pass its panelId.')
  }
  if (!isTab && panelId !== undefined) {
    devWarn('Tab', 'panelId does nothing outside a tablist.')
  }
}
