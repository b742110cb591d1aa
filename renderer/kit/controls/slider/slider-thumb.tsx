/*
 * Renders one slider handle with its ARIA attributes and turns keys into requests to move. It
 * keeps no value of its own: place, bounds and announced value are derived from the props at each
 * render, and the parent decides what a request leads to. Its only state is whether the focus ring
 * shows. Presses are handled by the drag hook on the surrounding area, which finds and focuses a
 * handle through its `data-thumb` attribute.
 */
import * as stylex from '@stylexjs/stylex'
import { useState, type KeyboardEvent } from 'react'
import { mergeProps } from '../../hooks/merge-props.ts'
import { getInteractionModality, useInteractionModalityTracking } from '../../interaction/modality.ts'
import { rtlStyles } from '../../layout/rtl-styles.ts'
import { useTranslator } from '../../messages/provider.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { Tooltip } from '../../tooltip/tooltip.tsx'
import { percentOf, positionOf } from './geometry.ts'
import { horizontalStyles, sliderStyles as styles, verticalStyles } from './slider-styles.ts'
import { keyTarget, thumbBounds, type SliderScale, type SliderValues } from './values.ts'

interface SliderThumbProps {
  /** Both only for a slider with one thumb, which is the field's own control. */
  id?: string
  labelID?: string
  /**
   * Index into `values`: 0 for the only or the low one, 1 for the high one.
   */
  thumb: number
  values: SliderValues
  scale: SliderScale
  isVertical: boolean
  isDisabled: boolean
  /**
   * Can be true for a disabled slider too, so that the keyboard still gets to one that has a
   * message to show.
   */
  isReachable: boolean
  isInvalid: boolean
  isDragged: boolean
  describedBy?: string
  valueText?: string
  /** The value, shown beside the thumb. */
  tooltip?: string
  /**
   * The target is neither snapped nor limited yet: PageUp at 48 with a step of 5 asks for 98.
   */
  onMove: (target: number) => void
  onCancel: () => void
}

/** What the author takes hold of. */
export function SliderThumb({
  id,
  labelID,
  thumb,
  values,
  scale,
  isVertical,
  isDisabled,
  isReachable,
  isInvalid,
  isDragged,
  describedBy,
  valueText,
  tooltip,
  onMove,
  onCancel,
}: SliderThumbProps) {
  useInteractionModalityTracking()
  const translate = useTranslator()
  /** Set by the first key after a press too, which the browser's own focus ring leaves out. */
  const [hasRing, setHasRing] = useState(false)
  const value = values[thumb] ?? scale.min
  // In a range the other thumb sets one of the bounds, so these can be narrower than the scale.
  const bounds = thumbBounds(values, thumb, scale)
  const position = positionOf(percentOf(value, scale.min, scale.max))
  const axis = isVertical ? verticalStyles : horizontalStyles

  // Keys with Meta, Alt or Ctrl stay with the browser and its shortcuts. During a drag only Escape
  // counts, as a key move would compete with the pointer over the same value.
  function handleKeyDown(event: KeyboardEvent) {
    if (isDisabled || event.metaKey || event.altKey || event.ctrlKey) return
    if (event.key !== 'Shift') setHasRing(getInteractionModality() === 'keyboard')
    if (isDragged) {
      if (event.key !== 'Escape') return
      // The dialog around it stays open.
      event.preventDefault()
      onCancel()
      return
    }
    const target = keyTarget(event.key, value, scale)
    if (target === undefined) return
    // Only for keys that move the thumb, which would otherwise scroll the page as well; Tab and
    // the rest keep their effect.
    event.preventDefault()
    onMove(target)
  }

  // The ring comes last in the style list because it has to override the thumb's `outlineStyle:
  // 'none'`.
  const element = (
    <div
      id={id}
      role="slider"
      data-thumb={thumb}
      tabIndex={isReachable ? 0 : -1}
      aria-label={
        labelID === undefined
          ? translate(thumb === 0 ? '@velmor.slider.minimumValue' : '@velmor.slider.maximumValue')
          : undefined
      }
      aria-labelledby={labelID}
      aria-valuenow={value}
      aria-valuemin={bounds.min}
      aria-valuemax={bounds.max}
      aria-valuetext={valueText}
      aria-orientation={isVertical ? 'vertical' : 'horizontal'}
      aria-disabled={isDisabled || undefined}
      aria-invalid={isInvalid || undefined}
      aria-describedby={describedBy}
      onKeyDown={handleKeyDown}
      onFocus={() => setHasRing(getInteractionModality() === 'keyboard')}
      onBlur={() => setHasRing(false)}
      {...mergeProps(
        themeProps('slider-thumb', {
          orientation: isVertical ? 'vertical' : 'horizontal',
          disabled: isDisabled ? 'disabled' : null,
        }),
        stylex.props(
          styles.thumb,
          axis.centred,
          !isVertical && rtlStyles.center,
          isDragged && styles.dragged,
          isDisabled && styles.disabledThumb,
          hasRing && styles.ring,
        ),
        isVertical ? { bottom: position } : { insetInlineStart: position },
      )}
    />
  )
  if (tooltip === undefined) return element
  // While dragged the tooltip is held open, even if the pointer leaves the thumb; `undefined`
  // leaves it to hover and focus again.
  return (
    <Tooltip
      content={tooltip}
      placement={isVertical ? 'start' : 'above'}
      delay={0}
      focusTrigger="always"
      isOpen={isDragged || undefined}
    >
      {element}
    </Tooltip>
  )
}
