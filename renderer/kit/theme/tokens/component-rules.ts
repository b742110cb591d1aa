/** Declarations by camel-case CSS property or custom property; a key such as ":hover" holds a nested block. */
export type StyleRecord = { [property: string]: string | { [property: string]: string } }

/**
 * How a theme restyles components: by component name, then by style key. The key "base" means the component
 * itself; "size:sm+variant:ghost" means the component in that state.
 */
export type ComponentRules = { [component: string]: { [styleKey: string]: StyleRecord } }

/** Lays the overrides over the base, declaration by declaration. Neither input is changed. */
export function deepMergeComponents(
  base: ComponentRules | undefined,
  overrides: ComponentRules | undefined,
): ComponentRules | undefined {
  if (!base || !overrides) return base ?? overrides
  const merged: ComponentRules = Object.fromEntries(
    Object.entries(base).map(([component, rules]) => [component, { ...rules }]),
  )
  for (const [component, rules] of Object.entries(overrides)) {
    const target = (merged[component] ??= {})
    for (const [styleKey, record] of Object.entries(rules)) {
      target[styleKey] = { ...target[styleKey], ...record }
    }
  }
  return merged
}
