/*
 * Renders one setting as a label, an optional description and a control, and connects them for
 * assistive technology. The row first works out whether its content is a control or an element
 * around several, as that decides between a real label and plain text. It then clones the content
 * through wire, which adds ids, ARIA references and the disabled state, so callers needn't pass
 * these themselves.
 */
import { cloneElement, isValidElement, type ReactElement, type ReactNode, useId } from 'react'
import { Button } from '../../../kit/index.ts'
import { cn } from '../../../shell/index.ts'
import { SettingsStatus } from './settings-status.tsx'

interface SettingsRowProps {
  label: ReactNode
  description?: ReactNode
  /** One control, or one element around several. It is named by the label and described by the description. */
  control?: ReactElement
  controlId?: string
  status?: ReactNode
  disabled?: boolean
  className?: string
  /** In place of `control`. */
  children?: ReactElement
}

interface ControlProps {
  id?: string
  role?: string
  disabled?: boolean
  isDisabled?: boolean
  'aria-labelledby'?: string
  'aria-describedby'?: string
}

/** Plain elements that a label can name. Any other plain element only stands around controls. */
const LABELLED = new Set(['button', 'input', 'meter', 'output', 'progress', 'select', 'textarea'])

export function SettingsRow({
  label,
  description,
  control,
  controlId,
  status,
  disabled = false,
  className,
  children,
}: SettingsRowProps) {
  // Some React versions put colons into these ids, which a CSS selector would have to escape:
  // ":r1:" gives "settings-row-r1".
  const row = `settings-row-${useId().replaceAll(':', '')}`
  const labelId = `${row}-label`
  const descriptionId = description === undefined ? undefined : `${row}-description`
  const content = control ?? children
  const given = isValidElement<ControlProps>(content) ? content : undefined
  // A div around two buttons is a wrapper; an input is not, nor is a component such as Switch,
  // whose type isn't a string.
  const isWrapper = typeof given?.type === 'string' && !LABELLED.has(given.type)
  // With a wrapper, the caller must put controlId on the inner control itself, since wire gives a
  // wrapper no generated id.
  const id = controlId ?? given?.props.id ?? `${row}-control`
  // A label element does nothing for a plain div, so a wrapper without controlId gets a paragraph,
  // which names it through aria-labelledby.
  const isFieldLabel = given !== undefined && (controlId !== undefined || !isWrapper)

  return (
    <div
      data-settings-row="true"
      data-disabled={disabled || undefined}
      aria-disabled={disabled || undefined}
      className={cn(
        'flex min-h-14 items-center justify-between gap-x-6 gap-y-2 border-t border-(--color-border) py-2',
        '@max-[520px]:flex-col @max-[520px]:items-stretch',
        disabled && 'opacity-60',
        className,
      )}
    >
      <div className="min-w-0">
        {isFieldLabel ? (
          <label id={labelId} htmlFor={id} className="block">
            {label}
          </label>
        ) : (
          <p id={labelId}>{label}</p>
        )}
        {descriptionId && (
          <p id={descriptionId} className="text-sm leading-5 text-pretty text-(--color-text-secondary)">
            {description}
          </p>
        )}
      </div>
      <div className="flex shrink-0 items-center gap-3 @max-[520px]:shrink">
        {status !== undefined && <SettingsStatus>{status}</SettingsStatus>}
        {given && wire(given, { id, labelId, descriptionId, isWrapper, disabled })}
      </div>
    </div>
  )
}

interface Wiring {
  id: string
  labelId: string
  descriptionId: string | undefined
  isWrapper: boolean
  disabled: boolean
}

function wire(
  control: ReactElement<ControlProps>,
  { id, labelId, descriptionId, isWrapper, disabled }: Wiring,
) {
  const { props, type } = control
  // Plain elements take disabled, while the kit's components take isDisabled.
  const name = typeof type === 'string' ? 'disabled' : 'isDisabled'
  // The control's own id, role and ARIA references are kept, and the row's references are added
  // after them. A Button also refers to itself, so its name is the row's label followed by its own
  // words. The disabled property is set only if the row is disabled or the control already had it;
  // a disabled row wins over the control's false.
  return cloneElement(control, {
    id: props.id ?? (isWrapper ? undefined : id),
    // A form is one already, and may not be called a group.
    role: props.role ?? (isWrapper && type !== 'form' ? 'group' : undefined),
    // Whoever asks for a button by its own words must find it, too.
    'aria-labelledby': joined(
      props['aria-labelledby'],
      labelId,
      type === Button ? (props.id ?? id) : undefined,
    ),
    'aria-describedby': joined(props['aria-describedby'], descriptionId),
    ...((disabled || props[name] !== undefined) && { [name]: disabled || props[name] }),
  })
}

/**
 * Gives undefined when no id is left, so that React omits the attribute instead of writing an
 * empty one.
 */
const joined = (...ids: (string | undefined)[]) => ids.filter(Boolean).join(' ') || undefined
