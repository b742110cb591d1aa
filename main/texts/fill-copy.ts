/** Puts values where a text has their names in braces; a name without a value stays. */
export const fillCopy = (copy: string, values: Readonly<Record<string, string | number>>): string =>
  copy.replaceAll(/\{(\w+)\}/g, (place, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : place,
  )
