import type { CompiledStyles, InlineStyles, StyleXArray } from '@stylexjs/stylex'
import type { CSSProperties } from 'react'

// Every kit element takes its attributes from three places: the theme's class and data attributes, the
// kit's own compiled styles, and the caller. These functions fix who wins.

/** Compiled styles as `stylex.create` gives them, one or a list; false and absent entries are skipped. */
export type KitStyles = StyleXArray<
  CompiledStyles | Readonly<[CompiledStyles, InlineStyles]> | boolean | null | undefined
>

/** The three ways in which a caller restyles a kit component, weakest first. */
export interface StyledProps {
  xstyle?: KitStyles
  className?: string
  style?: CSSProperties
}

/** What the style compiler's runtime answers for a list of styles. */
interface CompiledStyle {
  readonly className?: string
  readonly style?: Readonly<Record<string, string | number>>
}

type Merged<Props> = Omit<Props, 'className' | 'style'> & { className?: string; style?: CSSProperties }

/** Later attributes replace earlier ones; classes add up; inline declarations are laid over each other. */
export function mergeTwoProps<Base extends object, Overrides extends object>(
  base: Base,
  overrides: Overrides,
): Merged<Base & Overrides> {
  const { className: baseClass, style: baseStyle, ...rest }: Styled = base
  const { className: ownClass, style: ownStyle, ...ownRest }: Styled = overrides
  const merged: Styled = { ...rest, ...ownRest }
  const className = [baseClass, ownClass].filter(Boolean).join(' ')
  if (className) merged.className = className
  const style = baseStyle && ownStyle ? { ...baseStyle, ...ownStyle } : (ownStyle ?? baseStyle)
  if (style) merged.style = style
  return merged as Merged<Base & Overrides>
}

interface Styled {
  className?: string
  style?: CSSProperties
}

/**
 * The attributes to spread on an element: theme properties, compiled styles, then the caller's class and
 * inline style. With a class text in front, `className` and `style` are always present in the answer.
 */
export function mergeProps(
  kitClass: string,
  compiled?: CompiledStyle,
  className?: string,
  style?: CSSProperties,
): { className: string; style: CSSProperties | undefined }
export function mergeProps<Base extends object, Compiled extends object = object>(
  base: Base,
  compiled?: Compiled | string,
  classNameOrStyle?: string | CSSProperties,
  style?: CSSProperties,
): Merged<Base & Compiled>
export function mergeProps(
  base: string | object,
  compiled?: object | string,
  classNameOrStyle?: string | CSSProperties,
  style?: CSSProperties,
): object {
  if (typeof base === 'string') {
    return mergeWithClass(base, compiled as CompiledStyle | undefined, classNameOrStyle as string, style)
  }
  let merged: object = mergeTwoProps(base, asProps(compiled))
  if (classNameOrStyle !== undefined) {
    merged = mergeTwoProps(
      merged,
      typeof classNameOrStyle === 'string' ? asProps(classNameOrStyle) : { style: classNameOrStyle },
    )
  }
  return style ? mergeTwoProps(merged, { style }) : merged
}

function asProps(props: object | string | undefined): object {
  return typeof props === 'string' ? { className: props } : (props ?? {})
}

function mergeWithClass(
  kitClass: string,
  compiled: CompiledStyle = {},
  className?: string,
  style?: CSSProperties,
): object {
  const classes = [compiled.className, className].filter(Boolean)
  return {
    ...compiled,
    className: [kitClass, ...classes].join(' '),
    style: compiled.style && style ? { ...compiled.style, ...style } : (style ?? compiled.style),
  }
}
