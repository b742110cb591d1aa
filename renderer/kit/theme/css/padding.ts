/** A CSS declaration by its name: a camel-case property or a custom property. */
export type Declaration = readonly [name: string, value: string]

/** Top and bottom are the block sides in every language that the program speaks. */
export const PHYSICAL_BLOCK_PADDING_PROPS: Readonly<Record<string, string>> = {
  paddingTop: 'paddingBlockStart',
  paddingBottom: 'paddingBlockEnd',
}

export const PADDING_PROPS: ReadonlySet<string> = new Set([
  'padding',
  'paddingBlock',
  'paddingInline',
  'paddingBlockStart',
  'paddingBlockEnd',
  'paddingInlineStart',
  'paddingInlineEnd',
])

export const CONTAINER_PADDING_PROPS: ReadonlySet<string> = new Set([
  ...PADDING_PROPS,
  ...Object.keys(PHYSICAL_BLOCK_PADDING_PROPS),
])

type ParsedPadding = {
  blockStart?: string
  blockEnd?: string
  inline?: string
  inlineStart?: string
  inlineEnd?: string
}

/** Reads padding declarations in order; a later one wins over the sides that it names. */
export function parsePadding(entries: readonly Declaration[]): ParsedPadding {
  const padding: ParsedPadding = {}
  for (const [name, value] of entries) {
    const [first = '', second, third] = value.trim().split(/\s+/)
    switch (PHYSICAL_BLOCK_PADDING_PROPS[name] ?? name) {
      case 'padding':
        padding.blockStart = first
        padding.inline = second ?? first
        padding.blockEnd = third ?? first
        break
      case 'paddingBlock':
        padding.blockStart = first
        padding.blockEnd = second ?? first
        break
      case 'paddingInline':
        if (second === undefined) {
          padding.inline = first
        } else {
          padding.inlineStart = first
          padding.inlineEnd = second
        }
        break
      case 'paddingBlockStart':
        padding.blockStart = value
        break
      case 'paddingBlockEnd':
        padding.blockEnd = value
        break
      case 'paddingInlineStart':
        padding.inlineStart = value
        break
      case 'paddingInlineEnd':
        padding.inlineEnd = value
        break
    }
  }
  return padding
}

/**
 * Containers read their padding from variables, so that their content can reach out to the edge. A narrower
 * variable wins over a broader one; with `resetInheritedSpecificity` the narrower ones of an earlier rule are
 * cleared, so that this rule is the one that holds.
 */
export function expandContainerPadding(
  component: string,
  parsed: ParsedPadding,
  resetInheritedSpecificity: boolean,
): Declaration[] {
  const prefix = `--velmor-${component}-padding`
  const { blockStart, blockEnd, inline } = parsed
  const inlineStart = parsed.inlineStart ?? inline
  const inlineEnd = parsed.inlineEnd ?? inline
  const sides = [inlineStart, inlineEnd, blockStart, blockEnd]

  if (blockStart !== undefined && sides.every((side) => side === blockStart)) {
    const narrower = ['-inline', '-inline-start', '-inline-end', '-block-start', '-block-end']
    return [[prefix, blockStart], ...(resetInheritedSpecificity ? initial(prefix, narrower) : [])]
  }

  const declarations: Declaration[] = []
  const add = (suffix: string, value: string | undefined) => {
    if (value !== undefined) declarations.push([prefix + suffix, value])
  }
  const hasOwnSides = parsed.inlineStart !== undefined || parsed.inlineEnd !== undefined
  if (hasOwnSides) {
    add('-inline-start', inlineStart)
    add('-inline-end', inlineEnd)
  } else {
    add('-inline', inline)
  }
  add('-block-start', blockStart)
  add('-block-end', blockEnd)
  if (resetInheritedSpecificity && !hasOwnSides && inline !== undefined) {
    declarations.push(...initial(prefix, ['-inline-start', '-inline-end']))
  }
  return declarations
}

function initial(prefix: string, suffixes: readonly string[]): Declaration[] {
  return suffixes.map((suffix) => [prefix + suffix, 'initial'])
}
