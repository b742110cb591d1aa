import * as stylex from '@stylexjs/stylex'
import type { ComponentType, CSSProperties, HTMLAttributes, ReactNode, Ref, SVGProps } from 'react'
import { mergeProps, type KitStyles } from '../hooks/merge-props.ts'
import { useThemeName } from '../theme/theme-name.ts'
import { themeProps } from '../theme/theme-props.ts'
import { color as colors, font, spacing } from '../tokens.stylex.ts'
import { getIcon } from './registry.tsx'

export type IconSize = 'xsm' | 'sm' | 'md' | 'lg'
export type IconColor =
  | 'inherit'
  | 'primary'
  | 'secondary'
  | 'disabled'
  | 'accent'
  | 'success'
  | 'warning'
  | 'error'

/** An icon component: it draws one svg element and takes that element's attributes. */
type IconComponent = ComponentType<SVGProps<SVGSVGElement>>

/** What an `icon` property accepts: a slot of the theme's registry, an icon component, or anything drawn. */
export type IconSlot = IconComponent | ReactNode

interface IconLook {
  color?: IconColor
  size?: IconSize
  /** The accessible name. Without it the icon is decoration. */
  label?: string
  xstyle?: KitStyles
}

interface IconProps extends IconLook, Omit<HTMLAttributes<Element>, 'color'> {
  icon: string | IconComponent
  ref?: Ref<SVGSVGElement>
}

// Strokes grow a little as the drawing shrinks, so that icons beside each other weigh the same.
const sizes = stylex.create({
  xsm: { width: spacing[3], height: spacing[3], fontSize: spacing[3], strokeWidth: 2 },
  sm: {
    width: `calc(${spacing[3]} + ${spacing['0_5']})`,
    height: `calc(${spacing[3]} + ${spacing['0_5']})`,
    fontSize: `calc(${spacing[3]} + ${spacing['0_5']})`,
    strokeWidth: 1.9,
  },
  md: { width: spacing[4], height: spacing[4], fontSize: spacing[4], strokeWidth: 1.75 },
  lg: { width: spacing[5], height: spacing[5], fontSize: spacing[5], strokeWidth: 1.5 },
})

const tones = stylex.create({
  inherit: {},
  primary: { color: colors.iconPrimary },
  secondary: { color: colors.iconSecondary },
  disabled: { color: colors.iconDisabled },
  accent: { color: colors.iconAccent },
  success: { color: colors.textSuccess },
  warning: { color: colors.textWarning },
  error: { color: colors.textError },
})

const styles = stylex.create({
  // The page keeps drawings within their box; an icon keeps its size, however narrow its control becomes.
  root: { flexShrink: 0, maxWidth: 'none' },
  span: {
    display: 'inline-flex',
    alignItems: 'center',
    justifyContent: 'center',
    flexShrink: 0,
    fontWeight: font.weightNormal,
    lineHeight: 1,
  },
})

function getIconA11yProps(label: string | undefined) {
  return label ? { role: 'img', 'aria-label': label } : { 'aria-hidden': true }
}

/** Draws a slot of the current theme's registry by name, or an icon component. */
export function Icon({
  icon,
  color = 'inherit',
  size = 'md',
  label,
  ref,
  xstyle,
  className,
  style,
  ...attributes
}: IconProps) {
  const a11yProps = getIconA11yProps(label)
  if (typeof icon === 'string') {
    return (
      <IconFromRegistry
        name={icon}
        color={color}
        size={size}
        a11yProps={a11yProps}
        className={className}
        style={style}
        xstyle={xstyle}
        spanProps={attributes}
      />
    )
  }
  const Glyph = icon
  return (
    <Glyph
      ref={ref}
      {...a11yProps}
      {...mergeProps(
        themeProps('icon', { size, color }),
        stylex.props(styles.root, tones[color], sizes[size], xstyle),
        className,
        style,
      )}
      {...attributes}
    />
  )
}

interface IconFromRegistryProps {
  name: string
  color: IconColor
  size: IconSize
  a11yProps: HTMLAttributes<HTMLSpanElement>
  className?: string
  style?: CSSProperties
  xstyle?: KitStyles
  spanProps?: HTMLAttributes<Element>
}

/** A registry icon sizes itself by the font size of the span around it. */
export function IconFromRegistry({
  name,
  color,
  size,
  a11yProps,
  className,
  style,
  xstyle,
  spanProps,
}: IconFromRegistryProps) {
  const icon = getIcon(name, useThemeName())
  if (!icon) return null
  return (
    <span
      {...a11yProps}
      {...spanProps}
      {...mergeProps(
        themeProps('icon', { size, color }),
        stylex.props(styles.span, tones[color], sizes[size], xstyle),
        className,
        style,
      )}
    >
      {icon}
    </span>
  )
}

function isIconComponent(icon: IconSlot): icon is IconComponent {
  return typeof icon === 'function' || (typeof icon === 'object' && icon !== null && 'render' in icon)
}

/** Makes an `icon` property drawable: names and components become an `Icon`, the rest is returned as given. */
export function renderIconSlot(icon: IconSlot, props: Omit<IconProps, 'icon'> = {}): ReactNode {
  return typeof icon === 'string' || isIconComponent(icon) ? <Icon icon={icon} {...props} /> : icon
}
