import * as stylex from '@stylexjs/stylex'
import { useContext, type HTMLAttributes, type ReactNode, type Ref } from 'react'
import { isShown } from '../../hooks/is-shown.ts'
import { mergeProps, type KitStyles, type StyledProps } from '../../hooks/merge-props.ts'
import type { IconSlot } from '../../icon/icon.tsx'
import { FormLayoutContext } from '../../input/form-layout-context.ts'
import { getBoxSizeStyles, type Length } from '../../layout/spacing.ts'
import { devWarn } from '../../messages/development.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { layout, size, spacing } from '../../tokens.stylex.ts'
import { FieldDescription } from './field-description.tsx'
import { fieldIds, type FieldStatusDescriptor, type FieldStatusVariant } from './field-ids.ts'
import { FieldLabel } from './field-label.tsx'
import { FieldStatus } from './field-status.tsx'

interface FieldProps extends StyledProps, Omit<HTMLAttributes<HTMLDivElement>, 'className' | 'style'> {
  label: ReactNode
  isLabelHidden?: boolean
  description?: ReactNode
  /** The id of the control; those of the description and the status message follow from it. */
  inputID?: string
  labelID?: string
  isGroupLabel?: boolean
  descriptionID?: string
  isOptional?: boolean
  isRequired?: boolean
  isDisabled?: boolean
  labelIcon?: IconSlot
  labelTooltip?: ReactNode
  status?: FieldStatusDescriptor
  statusVariant?: FieldStatusVariant
  width?: Length
  /** The control. It names the texts around it by `fieldIds`. */
  children?: ReactNode
  ref?: Ref<HTMLDivElement>
}

const SMALL = ':has(> [data-size="sm"])'
const LARGE = ':has(> [data-size="lg"])'

const styles = stylex.create({
  // A hidden label stands in no place of its own, so it takes no gap either.
  column: { display: 'flex', flexDirection: 'column', minWidth: 0, position: 'relative' },
  gap: { gap: spacing['1_5'] },
  row: { display: 'flex', alignItems: 'flex-start', gap: spacing[4], minWidth: 0 },
  // As far from the top as the text inside the control beside it, and as wide as the labels above and below.
  besideControl: {
    flexShrink: 0,
    width: '32%',
    paddingBlockStart: `calc(${layout.borderWidth} + ${spacing[1]})`,
  },
  grow: { flexGrow: 1 },
  // The status tucks under the control, so the two need an order of their own.
  control: {
    isolation: 'isolate',
    '--_field-status-overlap': {
      default: `calc(${size.elementMd} / 2)`,
      [SMALL]: `calc(${size.elementSm} / 2)`,
      [LARGE]: `calc(${size.elementLg} / 2)`,
    },
  },
  underControl: { zIndex: 0 },
})

/** A control with its label, what belongs into it and what is wrong with it. */
export function Field({
  label,
  isLabelHidden = false,
  description,
  inputID,
  labelID,
  isGroupLabel = false,
  descriptionID: ownDescriptionID,
  isOptional = false,
  isRequired = false,
  isDisabled = false,
  labelIcon,
  labelTooltip,
  status,
  statusVariant = 'attached',
  width,
  xstyle,
  children,
  className,
  style,
  ref,
  ...attributes
}: FieldProps) {
  const { direction } = useContext(FormLayoutContext)
  const isHorizontal = direction === 'horizontal-labels'
  if (isOptional && isRequired) {
    devWarn('Field', 'isOptional and isRequired are mutually exclusive. isOptional takes precedence.')
  }

  const texts = { description, descriptionID: ownDescriptionID, status, statusVariant }
  const { descriptionID, statusID } = fieldIds(inputID, texts)
  const isAttached = statusVariant === 'attached'
  const labelProps = {
    label,
    inputID,
    labelID,
    isGroupLabel,
    isLabelHidden,
    isDisabled,
    isOptional,
    isRequired,
    labelIcon,
    labelTooltip,
  }
  const statusElement = status && statusVariant !== 'tooltip' && isShown(status.message) && (
    <FieldStatus
      id={statusID}
      type={status.type}
      message={status.message}
      variant={statusVariant}
      xstyle={isAttached && styles.underControl}
    />
  )
  // Below the control, so that fields side by side stand at one height, whichever of them are explained.
  const descriptionElement = isShown(description) && (
    <FieldDescription
      id={descriptionID}
      inputID={isGroupLabel ? undefined : inputID}
      isDisabled={isDisabled}
      isHidden={isLabelHidden}
    >
      {description}
    </FieldDescription>
  )
  const frame = (layoutName: string | null, own: KitStyles) =>
    mergeProps(
      themeProps('field', { layout: layoutName }),
      stylex.props(own, getBoxSizeStyles({ width }), xstyle),
      className,
      style,
    )

  if (isHorizontal) {
    return (
      <div {...attributes} ref={ref} {...frame('horizontal-labels', styles.row)}>
        <div {...stylex.props(!isLabelHidden && styles.besideControl)}>
          <FieldLabel {...labelProps} />
        </div>
        <div {...stylex.props(styles.column, styles.grow, styles.control, !isAttached && styles.gap)}>
          {children}
          {statusElement}
          {descriptionElement}
        </div>
      </div>
    )
  }
  return (
    <div {...attributes} ref={ref} {...frame(null, [styles.column, styles.gap])}>
      <FieldLabel {...labelProps} />
      {isAttached ? (
        <div {...stylex.props(styles.column, styles.control)}>
          {children}
          {statusElement}
        </div>
      ) : (
        <>
          {children}
          {statusElement}
        </>
      )}
      {descriptionElement}
    </div>
  )
}
