/*
 * Pairs two compiled styles for an element that appears: one picks the keyframes, the other the
 * duration and easing. They set different properties, so neither overrides the other.
 */
import * as stylex from '@stylexjs/stylex'
import { duration, layout, spacing } from '../tokens.stylex.ts'
import type { KitStyles } from './merge-props.ts'

/**
 * With no `to` frame, the browser ends at the element's own computed opacity and transform, so an
 * element styled at half opacity settles there, not at 1.
 */
const fade = stylex.keyframes({ from: { opacity: 0 } })
const grow = stylex.keyframes({ from: { opacity: 0, transform: 'scale(.98)' } })
const slideDown = stylex.keyframes({
  from: { opacity: 0, transform: `translateY(calc(-1 * ${spacing[1]}))` },
})
const slideUp = stylex.keyframes({ from: { opacity: 0, transform: `translateY(${spacing[2]})` } })

/**
 * Under this query `animationName` becomes `none`; the duration and easing stay set but have
 * nothing to run.
 */
const STILL = '@media (prefers-reduced-motion: reduce)'

const styles = stylex.create({
  fade: { animationName: { default: fade, [STILL]: 'none' } },
  grow: { animationName: { default: grow, [STILL]: 'none' } },
  slideDown: { animationName: { default: slideDown, [STILL]: 'none' } },
  slideUp: { animationName: { default: slideUp, [STILL]: 'none' } },
  control: { animationDuration: duration.fast, animationTimingFunction: layout.easeStandard },
  panel: { animationDuration: duration.medium, animationTimingFunction: layout.easeStandard },
})

type EntryAnimation = 'fade' | 'grow' | 'slideDown' | 'slideUp'

/** How an element comes in: briskly for what belongs to a control, slower for a panel. Nothing moves where
 * the author wants no motion. */
export function useEntryAnimation(name: EntryAnimation, pace: 'control' | 'panel' = 'control'): KitStyles {
  return [styles[name], styles[pace]]
}
