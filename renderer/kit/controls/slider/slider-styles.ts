/*
 * Styles the slider in three StyleX sheets. The first holds what both directions share, such as
 * colours, shape, stacking and states; the horizontal and vertical sheets add sizes and the place
 * across the track under matching keys, so a component can pick one of them as its axis. The place
 * of thumb and fill along the track is missing here because the components pass it as inline
 * styles. Rail, fill and marks take no pointer events, so a press on them lands on the area
 * underneath.
 */
import * as stylex from '@stylexjs/stylex'
import { color, duration, focus, layout, overlay, radius, spacing, text } from '../../tokens.stylex.ts'

/**
 * Nested in ":hover", so that a tap on a touch screen does not leave the thumb tinted.
 */
const HOVERS = '@media (hover: hover)'
/** How far the middle of the thumb stays from either end of the track. */
const inset = `calc(${spacing[5]} / 2)`
const tinted = `color-mix(in srgb, ${color.accent}, ${color.tintHover} 15%)`

/**
 * Without `touchAction: 'none'` the browser could take a touch drag for scrolling and cancel it.
 * The label transforms keep long words within the track: with an inset of 10px, a 60px label at
 * the start moves back by 10px instead of 30px, while a 12px one is still centred with 6px.
 */
export const sliderStyles = stylex.create({
  area: { position: 'relative', touchAction: 'none', userSelect: 'none' },
  rail: {
    position: 'absolute',
    borderRadius: radius.full,
    backgroundColor: color.track,
    pointerEvents: 'none',
  },
  fill: {
    position: 'absolute',
    borderRadius: radius.full,
    backgroundColor: color.accent,
    pointerEvents: 'none',
  },
  disabledFill: { backgroundColor: color.borderEmphasized, opacity: 0.5 },
  thumb: {
    position: 'absolute',
    zIndex: 1,
    width: spacing[5],
    height: spacing[5],
    borderRadius: radius.full,
    backgroundColor: { default: color.accent, ':hover': { default: color.accent, [HOVERS]: tinted } },
    cursor: 'grab',
    outlineStyle: 'none',
    transitionProperty: 'background-color, box-shadow',
    transitionDuration: { default: duration.fast, '@media (prefers-reduced-motion: reduce)': '0s' },
    transitionTimingFunction: layout.easeStandard,
  },
  dragged: { backgroundImage: overlay.pressed, cursor: 'grabbing' },
  // Opaque underneath, so that the track does not show through.
  disabledThumb: {
    backgroundColor: color.backgroundSurface,
    backgroundImage: `linear-gradient(${color.backgroundMuted}, ${color.backgroundMuted})`,
    borderWidth: layout.borderWidth,
    borderStyle: 'solid',
    borderColor: color.borderEmphasized,
    boxSizing: 'border-box',
    cursor: 'default',
  },
  ring: {
    outlineColor: focus.color,
    outlineOffset: focus.offset,
    outlineStyle: focus.style,
    outlineWidth: focus.width,
  },
  mark: {
    position: 'absolute',
    borderRadius: radius.full,
    backgroundColor: color.track,
    pointerEvents: 'none',
  },
  filledMark: { backgroundColor: color.accent },
  markLabel: {
    position: 'absolute',
    color: color.textSecondary,
    fontSize: text.supportingSize,
    lineHeight: text.supportingLeading,
    whiteSpace: 'nowrap',
    pointerEvents: 'none',
  },
  // In the middle under its mark, as far as the track reaches.
  labelAtStart: {
    transform: {
      default: `translateX(max(-50%, -1 * ${inset}))`,
      ':dir(rtl)': `translateX(min(50%, ${inset}))`,
    },
  },
  labelAtEnd: {
    transform: {
      default: `translateX(min(-50%, ${inset} - 100%))`,
      ':dir(rtl)': `translateX(max(50%, 100% - ${inset}))`,
    },
  },
})

/** Thickness of the track, and how far the words of a mark stand from it. */
const thick = spacing[1]
/**
 * Counted from the centre line of the area, since both sheets add it to 50%, so half the thumb
 * lies within it.
 */
const labelGap = `calc(${spacing[3]} + ${spacing['0_5']})`

/**
 * Labels are positioned absolutely and take no room, hence the margin in `areaWithLabels`.
 * `centred` has no transform because the thumb adds one from `rtlStyles` for this axis.
 */
export const horizontalStyles = stylex.create({
  area: { width: '100%', height: spacing[5] },
  areaWithLabels: { marginBlockEnd: spacing[5] },
  rail: { insetInline: spacing[0], top: '50%', height: thick, transform: 'translateY(-50%)' },
  fill: { top: '50%', height: thick, transform: 'translateY(-50%)' },
  centred: { top: '50%' },
  mark: { width: spacing['0_5'], height: spacing[2] },
  markLabel: { top: `calc(50% + ${labelGap})` },
})

/**
 * Places count from the bottom, so elements move down by half their height to centre on them: a
 * 20px thumb at `bottom: 10px` covers 10 to 30px, and after the shift 0 to 20px.
 */
export const verticalStyles = stylex.create({
  area: { width: spacing[5], height: `calc(${spacing[10]} * 4)` },
  areaWithLabels: { marginInlineEnd: spacing[12] },
  rail: { insetBlock: spacing[0], left: '50%', width: thick, transform: 'translateX(-50%)' },
  fill: { left: '50%', width: thick, transform: 'translateX(-50%)' },
  centred: { left: '50%', transform: 'translate(-50%, 50%)' },
  mark: { width: spacing[2], height: spacing['0_5'] },
  markLabel: { insetInlineStart: `calc(50% + ${labelGap})`, transform: 'translateY(50%)' },
})
