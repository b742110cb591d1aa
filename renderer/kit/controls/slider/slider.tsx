/*
 * Draws a slider with one or two thumbs whose value belongs to the owner. Pointer input arrives
 * through the handlers of `useSliderDrag` on the area, keys through each `SliderThumb`; both are
 * snapped and limited by `moveThumb` and end in `report`, which calls the owner. Inside, a value
 * is a list of one or two numbers, and a missing second number is what marks a single slider. What
 * is drawn comes from `shownValues`: those of the drag while one is under way, otherwise the
 * owner's.
 */
import * as stylex from '@stylexjs/stylex'
import { useRef } from 'react'
import { mergeProps } from '../../hooks/merge-props.ts'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import { useLocale } from '../../messages/provider.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { useGroupField, type GroupFieldProps } from '../field/use-group-field.tsx'
import { getNumberFormat } from '../number-input/locale-number.ts'
import { percentOf, positionOf, spanBetween } from './geometry.ts'
import { SliderMarks, type SliderMark } from './slider-marks.tsx'
import { horizontalStyles, sliderStyles as styles, verticalStyles } from './slider-styles.ts'
import { SliderThumb } from './slider-thumb.tsx'
import { useSliderDrag } from './use-slider-drag.ts'
import { isSame, moveThumb, type SliderScale, type SliderValues } from './values.ts'

/**
 * The scale may be given in part; the component fills in 0 to 100 in steps of 1, with no distance
 * between thumbs.
 */
interface SliderBaseProps extends Omit<GroupFieldProps, 'isOptional' | 'isRequired'>, Partial<SliderScale> {
  orientation?: 'horizontal' | 'vertical'
  /** The value in words, for assistive technology and the tooltip. */
  formatValue?: (value: number) => string
  /** "tooltip" shows the value above its thumb while that is hovered, focused or dragged. */
  valueDisplay?: 'none' | 'tooltip'
  marks?: readonly SliderMark[]
}

/**
 * Leaving `isRange` out selects this shape, so a plain number is the default.
 */
interface SingleProps {
  isRange?: false
  value: number
  /** Called with every new value, also while the thumb is dragged. */
  onChange?: (value: number) => void
  /** Called once, when a move ends. */
  onChangeEnd?: (value: number) => void
}

interface RangeProps {
  isRange: true
  /** The low and the high value. */
  value: readonly [number, number]
  onChange?: (value: readonly [number, number]) => void
  onChangeEnd?: (value: readonly [number, number]) => void
}

type SliderProps = SliderBaseProps & (SingleProps | RangeProps)

/** A value on a scale, or a range of it, set by eye. */
export function Slider(props: SliderProps) {
  // The underscored names are taken out only to keep them from `field`. They are read through
  // `props` instead, where a check of `isRange` also narrows the type of the value and the
  // callbacks.
  const {
    min = 0,
    max = 100,
    step = 1,
    minStepsBetweenThumbs = 0,
    orientation = 'horizontal',
    formatValue,
    valueDisplay = 'none',
    marks = [],
    isRange: _isRange,
    value: _value,
    onChange: _onChange,
    onChangeEnd: _onChangeEnd,
    ...field
  } = props
  const locale = useLocale()
  const { inputID, labelID, describedBy, hasDisabledMessage, groupRef, renderField } = useGroupField(field)
  const { isDisabled = false, status } = field
  const areaRef = useRef<HTMLDivElement>(null)
  // The drag measures the same element that the field needs a ref to.
  const mergedRef = useMergedRefs<HTMLDivElement>(areaRef, groupRef)

  const scale = { min, max, step, minStepsBetweenThumbs }
  const values: SliderValues = props.isRange ? props.value : [props.value]
  const isVertical = orientation === 'vertical'
  const axis = isVertical ? verticalStyles : horizontalStyles

  /** Gives the owner the shape of value that it gave. */
  function report([low, high]: SliderValues, name: 'onChange' | 'onChangeEnd') {
    // The check on `high` in the other branch satisfies the type: a range starts with two values,
    // and `moveThumb` keeps two.
    if (!props.isRange) props[name]?.(low)
    else if (high !== undefined) props[name]?.([low, high])
  }
  const { draggedThumb, shownValues, cancel, pointerProps } = useSliderDrag({
    areaRef,
    isVertical,
    isDisabled,
    scale,
    values,
    onChange: (next) => report(next, 'onChange'),
    // A cancelled drag does not get here. If it had moved, it calls `onChange` once more with the
    // values it began with.
    onChangeEnd: (next) => report(next, 'onChangeEnd'),
  })

  // A key press is a complete move, so both callbacks run, the change before its end. It starts
  // from the owner's values, which are also the shown ones, since a dragged thumb ignores these
  // keys.
  function moveByKey(thumb: number, target: number) {
    const next = moveThumb(values, thumb, target, scale)
    // ArrowRight at a maximum of 100 asks for 101 and is limited to 100 again, so the owner hears
    // nothing.
    if (isSame(next, values)) return
    report(next, 'onChange')
    report(next, 'onChangeEnd')
  }

  const [low, high] = shownValues
  const lowPercent = percentOf(low, min, max)
  // A single slider is filled from the end of the track to the centre of its thumb, a range from
  // centre to centre: 20 and 60 on a scale of 100 give a length of `calc(40% - 8px)`.
  const [start, length] =
    high === undefined
      ? ['0px', positionOf(lowPercent)]
      : [positionOf(lowPercent), spanBetween(lowPercent, percentOf(high, min, max))]
  const hasMarkLabels = marks.some((mark) => mark.label !== undefined)

  // With two thumbs the field's label names the group, and each thumb brings its own name. The
  // index serves as key because the thumbs never change order. Twenty fraction digits keep the
  // tooltip exact, where the usual three of `Intl.NumberFormat` would show 0.0005 as 0.001.
  return renderField(
    <div
      ref={mergedRef}
      role={high === undefined ? undefined : 'group'}
      aria-labelledby={high === undefined ? undefined : labelID}
      {...pointerProps}
      {...mergeProps(
        themeProps('slider', { orientation, disabled: isDisabled ? 'disabled' : null }),
        stylex.props(styles.area, axis.area, hasMarkLabels && axis.areaWithLabels),
      )}
    >
      <span {...mergeProps(themeProps('slider-track'), stylex.props(styles.rail, axis.rail))} />
      <span
        {...mergeProps(
          themeProps('slider-fill'),
          stylex.props(styles.fill, axis.fill, isDisabled && styles.disabledFill),
          isVertical ? { bottom: start, height: length } : { insetInlineStart: start, width: length },
        )}
      />
      <SliderMarks marks={marks} values={shownValues} min={min} max={max} isVertical={isVertical} />
      {shownValues.map((value, thumb) => (
        <SliderThumb
          key={thumb}
          id={high === undefined ? inputID : undefined}
          labelID={high === undefined ? labelID : undefined}
          thumb={thumb}
          values={shownValues}
          scale={scale}
          isVertical={isVertical}
          isDisabled={isDisabled}
          isReachable={!isDisabled || hasDisabledMessage}
          isInvalid={status?.type === 'error'}
          isDragged={draggedThumb === thumb}
          describedBy={describedBy}
          valueText={formatValue?.(value)}
          tooltip={
            valueDisplay === 'tooltip' && !hasDisabledMessage
              ? (formatValue?.(value) ?? getNumberFormat(locale, { maximumFractionDigits: 20 }).format(value))
              : undefined
          }
          onMove={(target) => moveByKey(thumb, target)}
          onCancel={cancel}
        />
      ))}
    </div>,
  )
}
