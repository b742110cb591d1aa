import * as stylex from '@stylexjs/stylex'
import { useId, useRef, type ReactNode, type Ref } from 'react'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import type { IconSlot } from '../../icon/icon.tsx'
import type { InputStatus } from '../../input/use-input-status-icon.tsx'
import type { Length } from '../../layout/spacing.ts'
import { useLocale } from '../../messages/provider.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { fieldIds, joinIds } from '../field/field-ids.ts'
import { Field } from '../field/field.tsx'
import { useDisabledMessage } from '../field/use-disabled-message.tsx'
import { getNumberFormat } from '../number-input/locale-number.ts'
import { percentOf, positionOf, spanBetween } from './geometry.ts'
import { SliderMarks, type SliderMark } from './slider-marks.tsx'
import { horizontalStyles, sliderStyles as styles, verticalStyles } from './slider-styles.ts'
import { SliderThumb } from './slider-thumb.tsx'
import { useSliderDrag } from './use-slider-drag.ts'
import { isSame, moveThumb, type SliderScale, type SliderValues } from './values.ts'

interface SliderBaseProps extends StyledProps, Partial<SliderScale> {
  label: ReactNode
  isLabelHidden?: boolean
  labelIcon?: IconSlot
  labelTooltip?: ReactNode
  description?: ReactNode
  orientation?: 'horizontal' | 'vertical'
  isDisabled?: boolean
  /** Why it is disabled. The thumbs then stay reachable and tell. */
  disabledMessage?: ReactNode
  status?: InputStatus
  /** The value in words, for assistive technology and the tooltip. */
  formatValue?: (value: number) => string
  /** "tooltip" shows the value above its thumb while that is hovered, focused or dragged. */
  valueDisplay?: 'none' | 'tooltip'
  marks?: readonly SliderMark[]
  width?: Length
  ref?: Ref<HTMLDivElement>
}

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

export type SliderProps = SliderBaseProps & (SingleProps | RangeProps)

/** A value on a scale, or a range of it, set by eye. */
export function Slider(props: SliderProps) {
  const {
    label,
    isLabelHidden,
    labelIcon,
    labelTooltip,
    description,
    min = 0,
    max = 100,
    step = 1,
    minStepsBetweenThumbs = 0,
    orientation = 'horizontal',
    isDisabled = false,
    disabledMessage,
    status,
    formatValue,
    valueDisplay = 'none',
    marks = [],
    width,
    xstyle,
    className,
    style,
    ref,
  } = props
  const locale = useLocale()
  const inputID = useId()
  const labelID = useId()
  const { descriptionID, statusID } = fieldIds(inputID, { description, status })
  const reason = useDisabledMessage({ isDisabled, disabledMessage })
  const areaRef = useRef<HTMLDivElement>(null)
  const mergedRef = useMergedRefs<HTMLDivElement>(areaRef, reason.ref)

  const scale = { min, max, step, minStepsBetweenThumbs }
  const values: SliderValues = props.isRange ? props.value : [props.value]
  const isVertical = orientation === 'vertical'
  const axis = isVertical ? verticalStyles : horizontalStyles

  /** Gives the owner the shape of value that it gave. */
  function report([low, high]: SliderValues, name: 'onChange' | 'onChangeEnd') {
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
    onChangeEnd: (next) => report(next, 'onChangeEnd'),
  })

  function moveByKey(thumb: number, target: number) {
    const next = moveThumb(values, thumb, target, scale)
    if (isSame(next, values)) return
    report(next, 'onChange')
    report(next, 'onChangeEnd')
  }

  const [low, high] = shownValues
  const lowPercent = percentOf(low, min, max)
  const [start, length] =
    high === undefined
      ? ['0px', positionOf(lowPercent)]
      : [positionOf(lowPercent), spanBetween(lowPercent, percentOf(high, min, max))]
  const hasMarkLabels = marks.some((mark) => mark.label !== undefined)

  return (
    <Field
      ref={ref}
      label={label}
      isLabelHidden={isLabelHidden}
      labelIcon={labelIcon}
      labelTooltip={labelTooltip}
      description={description}
      inputID={inputID}
      labelID={labelID}
      isGroupLabel
      isDisabled={isDisabled}
      status={status}
      statusVariant="detached"
      width={width}
      xstyle={xstyle}
      className={className}
      style={style}
    >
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
            isReachable={!isDisabled || reason.hasMessage}
            isInvalid={status?.type === 'error'}
            isDragged={draggedThumb === thumb}
            describedBy={joinIds(descriptionID, statusID, reason.describedBy)}
            valueText={formatValue?.(value)}
            tooltip={
              valueDisplay === 'tooltip' && !reason.hasMessage
                ? (formatValue?.(value) ??
                  getNumberFormat(locale, { maximumFractionDigits: 20 }).format(value))
                : undefined
            }
            onMove={(target) => moveByKey(thumb, target)}
            onCancel={cancel}
          />
        ))}
      </div>
      {reason.messageElement}
    </Field>
  )
}
