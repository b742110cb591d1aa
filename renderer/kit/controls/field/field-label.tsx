import * as stylex from '@stylexjs/stylex'
import { useContext, type HTMLAttributes, type ReactNode, type Ref } from 'react'
import { focusOutlineProps } from '../../focus/outline.ts'
import { isShown } from '../../hooks/is-shown.ts'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { Icon, renderIconSlot, type IconSlot } from '../../icon/icon.tsx'
import { FormLayoutContext } from '../../input/form-layout-context.ts'
import { useTranslator } from '../../messages/provider.tsx'
import { VisuallyHidden } from '../../text/visually-hidden.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { color, font, radius, spacing, text } from '../../tokens.stylex.ts'
import { Tooltip } from '../../tooltip/tooltip.tsx'
import { FieldDescription } from './field-description.tsx'

interface FieldLabelProps extends StyledProps, Omit<HTMLAttributes<HTMLElement>, 'className' | 'style'> {
  label: ReactNode
  /** The control that the label names. */
  inputID?: string
  labelID?: string
  /** The label names a group of controls, so a press on it reaches none of them. */
  isGroupLabel?: boolean
  isLabelHidden?: boolean
  isDisabled?: boolean
  isOptional?: boolean
  isRequired?: boolean
  labelIcon?: IconSlot
  /** More about the field, behind a small icon. */
  labelTooltip?: ReactNode
  description?: ReactNode
  descriptionID?: string
  ref?: Ref<HTMLElement>
}

const styles = stylex.create({
  column: { display: 'flex', flexDirection: 'column', minWidth: 0 },
  boxless: { display: 'contents' },
  label: {
    display: 'inline-flex',
    alignItems: 'center',
    gap: spacing[1],
    minWidth: 0,
    color: color.textPrimary,
    fontFamily: font.familyBody,
    fontSize: text.bodySize,
    fontWeight: font.weightMedium,
    lineHeight: text.bodyLeading,
    // Labels also carry what authors named, such as a file, and that may be one long word.
    overflowWrap: 'anywhere',
  },
  disabled: { color: color.textDisabled },
  mark: {
    color: color.textSecondary,
    fontSize: text.supportingSize,
    fontWeight: font.weightNormal,
    // Less than the label's, so that it does not push the line apart.
    lineHeight: 1,
  },
  more: { display: 'inline-flex', borderRadius: radius.full, color: color.iconSecondary },
})

/** What a field is called, with a mark for an optional or a required one and a line on what belongs in it. */
export function FieldLabel({
  label,
  inputID,
  labelID,
  isGroupLabel = false,
  isLabelHidden = false,
  isDisabled = false,
  isOptional = false,
  isRequired = false,
  labelIcon,
  labelTooltip,
  description,
  descriptionID,
  xstyle,
  className,
  style,
  ref,
  ...attributes
}: FieldLabelProps) {
  const mark = useOptionalityMark({ isOptional, isRequired })
  const props = {
    ...attributes,
    id: labelID,
    ...mergeProps(
      themeProps('field-label'),
      stylex.props(styles.label, isDisabled && styles.disabled, xstyle),
      className,
      style,
    ),
  }
  const content = (
    <>
      {renderIconSlot(labelIcon, { size: 'sm', color: 'inherit' })}
      <span>
        {label}
        {mark && (
          <span {...stylex.props(styles.mark)}>
            {' '}
            <span aria-hidden="true">∙</span> {mark}
          </span>
        )}
      </span>
      {isShown(labelTooltip) && !isLabelHidden && (
        <Tooltip content={labelTooltip} placement="above">
          {/* The keyboard reads the text here. */}
          <span
            tabIndex={0}
            // Whoever reads more about a switch does not turn it on: to the label this would be any other press.
            onClick={(event) => event.preventDefault()}
            {...focusOutlineProps.focusVisible(styles.more)}
          >
            <Icon icon="info" size="sm" color="inherit" />
          </span>
        </Tooltip>
      )}
    </>
  )
  const element = isGroupLabel ? (
    <span ref={ref} {...props}>
      {content}
    </span>
  ) : (
    <label ref={ref as Ref<HTMLLabelElement>} htmlFor={inputID} {...props}>
      {content}
    </label>
  )
  const shown = isLabelHidden ? <VisuallyHidden>{element}</VisuallyHidden> : element
  if (!isShown(description)) return shown
  return (
    <div {...stylex.props(isLabelHidden ? styles.boxless : styles.column)}>
      {shown}
      <FieldDescription
        id={descriptionID}
        inputID={isGroupLabel ? undefined : inputID}
        isDisabled={isDisabled}
        isHidden={isLabelHidden}
      >
        {description}
      </FieldDescription>
    </div>
  )
}

/** The form has already said for all fields what most of them are; only the others carry a mark. */
function useOptionalityMark({ isOptional, isRequired }: { isOptional: boolean; isRequired: boolean }) {
  const translate = useTranslator()
  const { defaultOptionality } = useContext(FormLayoutContext)
  if (isOptional) return defaultOptionality === 'optional' ? undefined : translate('@velmor.field.optional')
  if (!isRequired || defaultOptionality === 'required') return undefined
  return translate('@velmor.field.required')
}
