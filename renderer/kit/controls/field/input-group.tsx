/*
 * Draws one frame around several inputs and ties it to a label, a description and a status message
 * through generated ids. `Field` lays out the texts, while the inner element carries the group
 * role and points at them. The inputs inside learn of the group by context, which hands them the
 * label's id and those of the texts, and they take their size from the provider. The ids passed to
 * `Field` and those in the context have to be the same, or the references would lead nowhere.
 */
import * as stylex from '@stylexjs/stylex'
import { useId, useMemo, type HTMLAttributes, type ReactNode, type Ref } from 'react'
import { isShown } from '../../hooks/is-shown.ts'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { SizeProvider, useSize, type ControlSize } from '../../hooks/size.ts'
import type { Length } from '../../layout/spacing.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { color, layout, spacing } from '../../tokens.stylex.ts'
import { joinIds, type FieldStatusDescriptor } from './field-ids.ts'
import { Field } from './field.tsx'
import { inputBox } from './input-box.ts'
import { InputGroupContext } from './input-group-context.ts'

interface InputGroupProps extends StyledProps, Omit<HTMLAttributes<HTMLDivElement>, 'className' | 'style'> {
  label: ReactNode
  isLabelHidden?: boolean
  description?: ReactNode
  isDisabled?: boolean
  isOptional?: boolean
  isRequired?: boolean
  size?: ControlSize
  status?: FieldStatusDescriptor
  labelTooltip?: ReactNode
  width?: Length
  /** Lets the content run on in further rows, for an input that follows a growing list of tokens. */
  isWrapping?: boolean
  'data-testid'?: string
  /**
   * Receives the inner element with the group role, as do the remaining attributes; `className`,
   * `style` and `xstyle` go to the field around it.
   */
  ref?: Ref<HTMLDivElement>
}

/**
 * `wrapping` is applied after `inputBox`, so its gap and inline padding replace those of the
 * frame.
 */
const styles = stylex.create({
  wrapping: {
    flexWrap: 'wrap',
    gap: spacing[1],
    paddingBlock: `calc(${spacing['0_5']} + ${layout.borderWidth})`,
    paddingInline: spacing[1],
  },
  text: { flexShrink: 0, color: color.textSecondary },
})

/** Several inputs, or an input among tokens and buttons, in one frame under one label. */
export function InputGroup({
  children,
  label,
  isLabelHidden = false,
  description,
  isDisabled = false,
  isOptional = false,
  isRequired = false,
  size: ownSize,
  status,
  labelTooltip,
  width,
  isWrapping = false,
  xstyle,
  className,
  style,
  ref,
  ...attributes
}: InputGroupProps) {
  const size = useSize(ownSize, 'md')
  const inputID = useId()
  const labelID = useId()
  const descriptionID = useId()
  const messageID = useId()
  // A status may come with a type and no message. It then still colours the frame, but adds no id.
  const hasMessage = isShown(status?.message)
  // Names just the texts that are drawn: with the message "No end" and no description, the result
  // is the message's id alone.
  const describedByIDs = joinIds(
    isShown(description) ? descriptionID : undefined,
    hasMessage ? messageID : undefined,
  )
  // Inputs that read the context render again when its value changes identity. The ids are
  // compared as strings, so a new render of the group with the same texts keeps the old object.
  const settings = useMemo(() => ({ isInGroup: true, labelID, describedByIDs }), [labelID, describedByIDs])
  return (
    <Field
      label={label}
      isLabelHidden={isLabelHidden}
      description={description}
      inputID={inputID}
      labelID={labelID}
      isGroupLabel
      descriptionID={descriptionID}
      isOptional={isOptional}
      isRequired={isRequired}
      isDisabled={isDisabled}
      status={status && (hasMessage ? { ...status, messageID } : status)}
      statusVariant="detached"
      labelTooltip={labelTooltip}
      width={width}
      xstyle={xstyle}
      className={className}
      style={style}
    >
      <div
        {...attributes}
        ref={ref}
        role="group"
        aria-labelledby={labelID}
        aria-describedby={describedByIDs}
        aria-disabled={isDisabled || undefined}
        {...mergeProps(
          themeProps('input-group', { size, status: status?.type }),
          stylex.props(inputBox({ size, status: status?.type, isDisabled }), isWrapping && styles.wrapping),
        )}
      >
        <SizeProvider value={size}>
          <InputGroupContext value={settings}>{children}</InputGroupContext>
        </SizeProvider>
      </div>
    </Field>
  )
}

/** Words among the inputs of a group, such as a unit or a count. */
export function InputGroupText({ children }: { children?: ReactNode }) {
  // Keeps its width in a narrow group, where the inputs shrink instead.
  return <span {...stylex.props(styles.text)}>{children}</span>
}
