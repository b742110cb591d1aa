import * as stylex from '@stylexjs/stylex'
import { LucideProvider } from 'lucide-react'
import {
  useRef,
  type ElementType,
  type HTMLAttributes,
  type MouseEvent,
  type ReactNode,
  type Ref,
} from 'react'
import { focusOutlineProps } from '../focus/outline.ts'
import { isShown } from '../hooks/is-shown.ts'
import { mergeProps, type KitStyles, type StyledProps } from '../hooks/merge-props.ts'
import { useMergedRefs } from '../hooks/merge-refs.ts'
import { useSize, type ControlSize } from '../hooks/size.ts'
import { renderIconSlot, type IconSlot } from '../icon/icon.tsx'
import { Spinner } from '../icon/spinner.tsx'
import { computeTargetAndRel } from '../list/link-target.ts'
import { useTranslator } from '../messages/provider.tsx'
import { showWholeWhenCutOff } from '../text/cut-off.ts'
import { themeProps } from '../theme/theme-props.ts'
import { buttonStyles, iconOnlyStyles, sizeStyles, variantStyles } from './button-styles.ts'
import { ButtonTooltip } from './button-tooltip.tsx'
import { EnvironmentLink } from './link.tsx'
import { overlayStyles } from './overlay.ts'
import { useButtonClick } from './use-button-click.ts'

export type ButtonVariant = keyof typeof variantStyles

export interface ButtonProps extends StyledProps, Omit<HTMLAttributes<HTMLElement>, 'className' | 'style'> {
  /** The accessible name, and the visible text unless the button is icon-only or has children. */
  label: string
  variant?: ButtonVariant
  size?: ControlSize
  icon?: IconSlot
  isIconOnly?: boolean
  /** After the label: a count, a key, a chevron. */
  endContent?: ReactNode
  /** Shown in place of the label. */
  children?: ReactNode
  /** An icon-only button shows its label unless this says something else, or null. On a disabled button it is
   * the reason, so such a button keeps its place in the Tab order. */
  tooltip?: ReactNode
  isDisabled?: boolean
  isLoading?: boolean
  /** Work that the click starts. The button shows it as loading and ignores clicks until it has settled. */
  clickAction?: (event: MouseEvent<HTMLElement>) => void | Promise<void>
  /** Lets a click start `clickAction` again while it still runs. */
  isInterruptible?: boolean
  type?: 'button' | 'submit' | 'reset'
  form?: string
  name?: string
  value?: string
  /** Makes the button a link, drawn by the environment's link component or by `as`. */
  href?: string
  target?: string
  rel?: string
  download?: string | boolean
  as?: ElementType
  ref?: Ref<HTMLElement>
}

/** Variants filled with ink or a status colour: hover darkens them, and their fill goes when they are disabled. */
const FILLED: ReadonlySet<ButtonVariant> = new Set(['primary', 'destructive'])
/** Variants without a box of their own have nothing that an overlay could lie on. */
const BARE: ReadonlySet<ButtonVariant> = new Set(['link', 'disclosure', 'icon-plain'])

/** The kit's button: every variant, as a button or as a link. */
export function Button({
  label,
  variant = 'secondary',
  size: ownSize,
  icon,
  isIconOnly = false,
  endContent,
  children,
  tooltip = isIconOnly ? label : undefined,
  isDisabled = false,
  isLoading = false,
  clickAction,
  isInterruptible = false,
  onClick,
  type = 'button',
  form,
  name,
  value,
  href,
  target,
  rel,
  download,
  as,
  ref,
  xstyle,
  className,
  style,
  'aria-label': ariaLabel,
  ...attributes
}: ButtonProps) {
  const translate = useTranslator()
  const size = useSize(ownSize, 'md')
  const anchorRef = useRef<HTMLElement>(null)
  const mergedRef = useMergedRefs<HTMLElement>(ref, anchorRef)
  const { handleClick, isPending } = useButtonClick({
    isDisabled: isDisabled || isLoading,
    isInterruptible,
    onClick,
    clickAction,
  })
  const isBusy = isLoading || isPending
  // The label repeated as a tooltip names the icon for the eye; it is no reason worth a Tab stop.
  const hasReason = isDisabled && isShown(tooltip) && tooltip !== label
  const isShownAsLabel = !isIconOnly && children === undefined

  const props = {
    ...attributes,
    ref: mergedRef,
    'aria-label': ariaLabel ?? (isShownAsLabel ? undefined : label),
    'aria-busy': isBusy || undefined,
    onClick: handleClick,
    ...mergeProps(
      themeProps('button', {
        variant,
        size,
        iconOnly: isIconOnly ? 'icon-only' : undefined,
        disabled: isDisabled ? 'disabled' : undefined,
      }),
      focusOutlineProps.focusVisible(
        buttonStyles.base,
        sizeStyles[size],
        isIconOnly && iconOnlyStyles[size],
        !FILLED.has(variant) && buttonStyles.held,
        variantStyles[variant],
        isIconOnly && variant === 'icon-plain' && buttonStyles.plainIcon,
        !isDisabled &&
          !BARE.has(variant) &&
          (FILLED.has(variant) ? overlayStyles.onColor : overlayStyles.onSurface),
        isDisabled && buttonStyles.disabled,
        isDisabled && FILLED.has(variant) && buttonStyles.disabledFill,
        xstyle,
      ),
      className,
      style,
    ),
  }

  const isCurrent = Boolean(attributes['aria-current']) && attributes['aria-current'] !== 'false'
  const iconStyle =
    variant === 'navigation' && !isDisabled && (isCurrent ? buttonStyles.currentIcon : buttonStyles.rowIcon)
  const content = (
    <>
      {isBusy ? (
        <Spinner size="sm" shade="inherit" aria-label={translate('@velmor.button.loading')} />
      ) : (
        <ButtonIcon icon={icon} xstyle={iconStyle} />
      )}
      {!isIconOnly && (
        <span
          // Whatever a tooltip says, it says it alone.
          onPointerEnter={isShown(tooltip) ? undefined : showWholeWhenCutOff}
          {...stylex.props(
            buttonStyles.label,
            variant === 'navigation' && buttonStyles.rowLabel,
            variant === 'disclosure' && buttonStyles.textLabel,
          )}
        >
          {children ?? label}
        </span>
      )}
      {endContent}
    </>
  )

  return (
    <>
      {href === undefined ? (
        <button
          {...props}
          type={type}
          form={form}
          name={name}
          value={value}
          disabled={isDisabled && !hasReason}
          aria-disabled={hasReason || isLoading || undefined}
        >
          {content}
        </button>
      ) : isDisabled ? (
        // Without an address there is nothing to follow, by any key or button of the mouse.
        <a {...props} role="link" aria-disabled="true" tabIndex={hasReason ? 0 : undefined}>
          {content}
        </a>
      ) : (
        <EnvironmentLink
          as={as}
          {...props}
          href={href}
          download={download}
          {...computeTargetAndRel(target, rel)}
        >
          {content}
        </EnvironmentLink>
      )}
      {isShown(tooltip) && <ButtonTooltip anchorRef={anchorRef} label={label} content={tooltip} />}
    </>
  )
}

/** Ready elements of the icon set take the kit's size and stroke as well. */
function ButtonIcon({ icon, xstyle }: { icon: IconSlot; xstyle: KitStyles }) {
  const drawn = renderIconSlot(icon)
  if (!isShown(drawn)) return null
  return (
    <span {...stylex.props(buttonStyles.icon, xstyle)}>
      <LucideProvider size={16} strokeWidth={1.75}>
        {drawn}
      </LucideProvider>
    </span>
  )
}
