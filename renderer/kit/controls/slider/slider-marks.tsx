/*
 * Draws the marks of a slider and their optional labels, placed by the same geometry as the thumb
 * so that both line up. It holds no state and is hidden from assistive technology.
 */
import * as stylex from '@stylexjs/stylex'
import { rtlStyles } from '../../layout/rtl-styles.ts'
import { percentOf, positionOf } from './geometry.ts'
import { horizontalStyles, sliderStyles as styles, verticalStyles } from './slider-styles.ts'
import type { SliderValues } from './values.ts'

/**
 * The value also serves as the React key, so it must be unique within one list.
 */
export interface SliderMark {
  value: number
  label?: string
}

interface SliderMarksProps {
  marks: readonly SliderMark[]
  values: SliderValues
  min: number
  max: number
  isVertical: boolean
}

/** Places on the scale that are worth naming; those that the value has passed are filled. */
export function SliderMarks({ marks, values: [low, high], min, max, isVertical }: SliderMarksProps) {
  const axis = isVertical ? verticalStyles : horizontalStyles
  return marks.map(({ value, label }) => {
    const percent = percentOf(value, min, max)
    // On a scale from 0 to 100, the value 25 gives `calc(25% + 5px)`.
    const position = positionOf(percent)
    // The inline start follows the writing direction; a vertical scale grows from the bottom.
    const place = isVertical ? { bottom: position } : { insetInlineStart: position }
    // Without a second value the fill runs from the minimum. With a range both ends count: 20 to
    // 60 fills marks at 20 and 60, but not at 10.
    const isFilled = high === undefined ? value <= low : value >= low && value <= high
    const mark = stylex.props(
      styles.mark,
      axis.mark,
      axis.centred,
      !isVertical && rtlStyles.center,
      isFilled && styles.filledMark,
    )
    const words = stylex.props(
      styles.markLabel,
      axis.markLabel,
      !isVertical && [
        rtlStyles.centerInline,
        percent <= 0 && styles.labelAtStart,
        percent >= 100 && styles.labelAtEnd,
      ],
    )
    return (
      <span key={value} aria-hidden="true">
        <span {...mark} data-testid="slider-mark" data-mark-value={value} style={place} />
        {label !== undefined && (
          <span {...words} data-testid="slider-mark-label" style={place}>
            {label}
          </span>
        )}
      </span>
    )
  })
}
