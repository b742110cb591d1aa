/*
 * Draws a chord as a row of keycaps under one spoken name. `readChord` turns the string and the
 * platform into entries, each with a symbol for the cap and a label for the name. The caps are
 * hidden from assistive technology, so the wrapper's `aria-label` speaks for all of them.
 */
import * as stylex from '@stylexjs/stylex'
import { useSyncExternalStore, type HTMLAttributes, type Ref } from 'react'
import { mergeProps, type StyledProps } from '../hooks/merge-props.ts'
import { useTranslator } from '../messages/index.ts'
import { themeProps } from '../theme/theme-props.ts'
import { color, font, radius, spacing, text } from '../tokens.stylex.ts'
import { readChord } from './kbd-keys.ts'
import { isApplePlatform } from './keys.ts'

/**
 * Remaining attributes are spread last on the wrapper, so a caller's `role` or `aria-label`
 * replaces the one built here.
 */
interface KbdProps extends StyledProps, Omit<HTMLAttributes<HTMLSpanElement>, 'className' | 'style'> {
  /** A chord: key names joined by "+". */
  keys: string
  ref?: Ref<HTMLSpanElement>
}

/**
 * Minimum width equals height, so a single letter sits in a square while "Ctrl" widens its cap.
 */
const styles = stylex.create({
  wrapper: { display: 'inline-flex', alignItems: 'center', gap: spacing[1], verticalAlign: 'middle' },
  key: {
    display: 'inline-flex',
    alignItems: 'center',
    justifyContent: 'center',
    boxSizing: 'border-box',
    minWidth: spacing[5],
    height: spacing[5],
    paddingInline: spacing[1],
    borderRadius: radius.inner,
    borderBlockEndWidth: spacing['0_5'],
    borderBlockEndStyle: 'solid',
    borderBlockEndColor: color.borderEmphasized,
    backgroundColor: color.neutral,
    color: color.textSecondary,
    fontFamily: font.familyBody,
    fontSize: text.supportingSize,
    fontWeight: font.weightMedium,
    lineHeight: text.supportingLeading,
    userSelect: 'none',
  },
})

// The platform does not change under a page; the store only keeps the first render the same everywhere.
const subscribeToPlatform = () => () => undefined

/** A key, or keys pressed together, as the author's keyboard writes them. */
export function Kbd({ keys, ref, xstyle, className, style, ...attributes }: KbdProps) {
  // Server rendering and hydration use the third argument, so an Apple machine may first show the
  // other caps and then render again.
  const isApple = useSyncExternalStore(subscribeToPlatform, isApplePlatform, () => false)
  const translate = useTranslator()
  const chord = readChord(keys, isApple)
  // A label starting with "@" is a message key; others, such as "Shift", are spoken as they stand.
  const nameOf = (label: string) => (label.startsWith('@') ? translate(label) : label)
  return (
    <span
      ref={ref}
      role="img"
      aria-label={chord.map(({ label }) => nameOf(label)).join(' + ')}
      {...mergeProps(themeProps('kbd'), stylex.props(styles.wrapper, xstyle), className, style)}
      {...attributes}
    >
      {chord.map(({ symbol }, position) => (
        // A chord may name a key twice.
        <kbd key={position} aria-hidden="true" {...stylex.props(styles.key)}>
          {symbol}
        </kbd>
      ))}
    </span>
  )
}
