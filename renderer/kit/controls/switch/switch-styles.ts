/*
 * Styles a switch as a painted track and thumb beneath a transparent input that takes the clicks.
 * The track reads hover and press from the ancestor marked with `switchScope`, not from itself.
 * The thumb's measures travel as custom properties: `thumbSizes` sets them, `thumb` and `thumbOn`
 * use them, so a size has to be applied along with those styles. Track, thumb and label row each
 * have a sheet with the same size keys.
 */
import * as stylex from '@stylexjs/stylex'
import { color, duration, font, layout, overlay, radius, spacing } from '../../tokens.stylex.ts'
import { switchScope } from './switch-scope.stylex.ts'

/**
 * The track opts out of forced colour adjustment and the thumb inherits that, so each names its
 * system colours itself.
 */
const FORCED = '@media (forced-colors: active)'
const STILL = '@media (prefers-reduced-motion: reduce)'
const HOVERS = '@media (hover: hover)'

const offHovered = `color-mix(in srgb, ${color.backgroundGray}, ${color.tintHover} 5%)`
const onHovered = `color-mix(in srgb, ${color.accent}, ${color.tintHover} 15%)`

/**
 * A hover condition replaces the value outside it, which is why the forced colours are repeated
 * within it; otherwise a hovered track would fall back to a theme colour. `trackOn` likewise
 * replaces the whole background of `track` and has to list every case again. On coarse pointers
 * the input may grow beyond the track, evenly to all sides because it is centred. `busy` stops the
 * pointer only, not the keyboard.
 */
export const switchStyles = stylex.create({
  field: { display: 'flex', flexDirection: 'column', minWidth: 0, position: 'relative' },
  row: { display: 'flex', alignItems: 'center', minWidth: 0 },
  gap: { gap: spacing[2] },
  spread: { justifyContent: 'space-between', width: '100%' },
  status: { marginBlockStart: spacing[2] },
  box: { position: 'relative', display: 'block', flexShrink: 0, isolation: 'isolate' },
  input: {
    position: 'absolute',
    zIndex: 1,
    top: '50%',
    left: '50%',
    width: '100%',
    height: '100%',
    minWidth: { default: null, '@media (pointer: coarse)': spacing[6] },
    minHeight: { default: null, '@media (pointer: coarse)': spacing[6] },
    margin: spacing[0],
    opacity: 0,
    transform: 'translate(-50%, -50%)',
    cursor: { default: 'pointer', ':disabled': 'default', ':is([aria-disabled="true"])': 'default' },
  },
  busy: { pointerEvents: 'none' },
  track: {
    position: 'absolute',
    inset: spacing[0],
    borderRadius: radius.full,
    backgroundColor: {
      default: color.backgroundGray,
      [FORCED]: 'GrayText',
      [stylex.when.ancestor(':hover', switchScope)]: {
        default: color.backgroundGray,
        [HOVERS]: offHovered,
        [FORCED]: 'GrayText',
      },
    },
    backgroundImage: { default: 'none', [stylex.when.ancestor(':active', switchScope)]: overlay.pressed },
    forcedColorAdjust: 'none',
    transitionProperty: 'background-color',
    transitionDuration: { default: duration.fast, [STILL]: '0s' },
    transitionTimingFunction: layout.easeStandard,
  },
  trackOn: {
    backgroundColor: {
      default: color.accent,
      [FORCED]: 'Highlight',
      [stylex.when.ancestor(':hover', switchScope)]: {
        default: color.accent,
        [HOVERS]: onHovered,
        [FORCED]: 'Highlight',
      },
    },
  },
  disabled: { opacity: 0.5 },
  thumb: {
    position: 'absolute',
    top: '50%',
    insetInlineStart: 'var(--_switch-inset)',
    display: 'grid',
    placeItems: 'center',
    width: 'var(--_switch-thumb)',
    height: 'var(--_switch-thumb)',
    borderRadius: radius.full,
    backgroundColor: { default: color.backgroundSurface, [FORCED]: 'Canvas' },
    color: color.textSecondary,
    transform: 'translateY(-50%)',
    transitionProperty: 'transform, width, height',
    transitionDuration: { default: duration.fast, [STILL]: '0s' },
    transitionTimingFunction: layout.easeStandard,
  },
  thumbOn: {
    width: 'var(--_switch-thumb-on)',
    height: 'var(--_switch-thumb-on)',
    transform: {
      default: 'translate(var(--_switch-travel), -50%)',
      ':dir(rtl)': 'translate(calc(-1 * var(--_switch-travel)), -50%)',
    },
  },
  spinner: { '--spinner-diameter': spacing[2], '--spinner-stroke-width': '1.5px' },
  labelColumn: { display: 'flex', flexDirection: 'column', justifyContent: 'center', minWidth: 0 },
  label: { fontWeight: font.weightNormal },
})

export const trackSizes = stylex.create({
  sm: { width: spacing[8], height: spacing[5] },
  md: { width: spacing[10], height: spacing[6] },
})

/**
 * Fills the gap between two spacing tokens: 14px if a step is 4px.
 */
const between = `calc(${spacing[3]} + ${spacing['0_5']})`

/**
 * The travel depends on the track's width and the thumb's size when on, so change them together.
 * With steps of 4px, `sm` has an inset of 2, a travel of 12 and a thumb of 16, which end at 30 of
 * 32px; `md` has 4, 14 and 20, which end at 38 of 40px.
 */
export const thumbSizes = stylex.create({
  sm: {
    '--_switch-inset': spacing['0_5'],
    '--_switch-thumb': between,
    '--_switch-thumb-on': spacing[4],
    '--_switch-travel': spacing[3],
  },
  md: {
    '--_switch-inset': spacing[1],
    '--_switch-thumb': spacing[4],
    '--_switch-thumb-on': spacing[5],
    '--_switch-travel': between,
  },
})

/**
 * As high as the track of the same size, so that a single line of label is centred beside it.
 */
export const labelRowSizes = stylex.create({
  sm: { minHeight: spacing[5] },
  md: { minHeight: spacing[6] },
})
