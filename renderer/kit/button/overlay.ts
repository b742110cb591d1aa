import * as stylex from '@stylexjs/stylex'
import { color } from '../tokens.stylex.ts'

const hovered = `linear-gradient(${color.overlayHover}, ${color.overlayHover})`
const pressed = `linear-gradient(${color.overlayPressed}, ${color.overlayPressed})`
const tintHovered = `linear-gradient(rgb(from ${color.tintHover} r g b / .14) 0 0)`
const tintPressed = `linear-gradient(rgb(from ${color.tintHover} r g b / .26) 0 0)`

/**
 * How everything that can be pressed answers the pointer. The overlay is an image, so that it lies over any
 * fill; `onColor` is for surfaces filled with ink or a status colour, `asColor` for those that have an image
 * of their own. `hovered` holds the look still, for the row that the keyboard has chosen.
 *
 * The pressed value repeats its media condition: a condition outranks a bare state, and a hovering pointer
 * would otherwise hide the press.
 */
export const overlayStyles = stylex.create({
  onSurface: {
    backgroundImage: {
      default: 'none',
      ':hover': { default: 'none', '@media (hover: hover)': hovered },
      ':active': { default: pressed, '@media (hover: hover)': pressed },
    },
  },
  onColor: {
    backgroundImage: {
      default: 'none',
      ':hover': { default: 'none', '@media (hover: hover)': tintHovered },
      ':active': { default: tintPressed, '@media (hover: hover)': tintPressed },
    },
  },
  asColor: {
    backgroundColor: {
      default: 'transparent',
      ':hover': { default: 'transparent', '@media (hover: hover)': color.overlayHover },
      ':active': { default: color.overlayPressed, '@media (hover: hover)': color.overlayPressed },
    },
  },
  hovered: { backgroundImage: hovered },
  pressed: { backgroundImage: pressed },
  hoveredOnColor: { backgroundImage: tintHovered },
  pressedOnColor: { backgroundImage: tintPressed },
})
