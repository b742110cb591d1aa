/** A state or size that a theme may select on. Null and undefined leave no trace on the element. */
export type ThemeProperties = Record<string, string | number | boolean | null | undefined>

/** What every kit element carries besides its own styles, so that a theme can reach it and its states. */
export type ThemeProps = { className: string } & Record<`data-${string}`, string>

/**
 * The stable class and the data attributes of one kit element. Flags are given by their own name or not at
 * all: `disabled: isDisabled ? 'disabled' : null`.
 */
export function themeProps(
  component: string,
  properties: ThemeProperties = {},
  options: { legacyNames?: readonly string[] } = {},
): ThemeProps {
  const legacyClasses = (options.legacyNames ?? []).map(stableClassName)
  return {
    className: [buildClassName(component, properties), ...legacyClasses].join(' '),
    ...themeDataAttributes(properties),
  }
}

export function buildClassName(component: string, properties: ThemeProperties): string {
  const tokens = present(properties).map(([name, value]) => legacyClassTokenForPropValue(name, value))
  return [stableClassName(component), ...tokens].join(' ')
}

export function stableClassName(component: string): string {
  return `velmor-${component}`
}

export function themeDataAttributeName(property: string): `data-${string}` {
  return `data-${kebabCase(property)}`
}

function themeDataAttributes(properties: ThemeProperties): Record<`data-${string}`, string> {
  return Object.fromEntries(present(properties).map(([name, value]) => [themeDataAttributeName(name), value]))
}

/** A flag is its own name ("disabled"); any other value is named after its property ("size-sm"). */
function legacyClassTokenForPropValue(property: string, value: string): string {
  return property === value ? value : `${kebabCase(property)}-${value.replace(/\s+/g, '-')}`
}

function present(properties: ThemeProperties): [name: string, value: string][] {
  return Object.entries(properties).flatMap(([name, value]) => (value == null ? [] : [[name, String(value)]]))
}

/** Vendor prefixes keep their leading hyphen: WebkitLineClamp is written -webkit-line-clamp. */
export function kebabCase(name: string): string {
  return name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)
}
