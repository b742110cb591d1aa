import * as stylex from '@stylexjs/stylex'
import { color, overlay } from '../tokens.stylex.ts'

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
      ':hover': { default: 'none', '@media (hover: hover)': overlay.hovered },
      ':active': { default: overlay.pressed, '@media (hover: hover)': overlay.pressed },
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
  hovered: { backgroundImage: overlay.hovered },
  pressed: { backgroundImage: overlay.pressed },
  hoveredOnColor: { backgroundImage: tintHovered },
  pressedOnColor: { backgroundImage: tintPressed },
})
