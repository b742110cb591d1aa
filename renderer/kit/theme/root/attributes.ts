/** An attribute of the kit's own, as opposed to those that carry theme properties. */
export function dataAttr<Name extends string>(name: Name): `data-velmor-${Name}` {
  return `data-velmor-${name}`
}

export const THEME_ATTRIBUTE = dataAttr('theme')
