/*
 * Turns each component's style records into CSS text, pushed onto an array that the caller owns. A
 * record is split into plain declarations and pseudo-class blocks; the plain ones then pass
 * through the registry of derived variables, which may add variables, drop the property or gather
 * padding for a container. The block of declarations comes out first, then one block for each
 * pseudo-class, and empty ones are skipped. Records keep their order, which decides between rules
 * of equal specificity.
 */
import { kebabCase } from '../theme-props.ts'
import type { ComponentRules, StyleRecord } from '../tokens/component-rules.ts'
import { getDerivedVars } from './derived-vars.ts'
import {
  CONTAINER_PADDING_PROPS,
  expandContainerPadding,
  PADDING_PROPS,
  parsePadding,
  PHYSICAL_BLOCK_PADDING_PROPS,
  type Declaration,
} from './padding.ts'
import { appendPseudoToSelectorList, componentSelector, parseStyleKey, type Surface } from './selectors.ts'

type RuleOptions = {
  /** For rules that come after others of the same component: see `expandContainerPadding`. */
  resetInheritedPaddingSpecificity?: boolean
  surface?: Surface
}

/** Appends the CSS of a theme's component rules, in their order. */
export function generateComponentRules(
  components: ComponentRules,
  rules: string[],
  { resetInheritedPaddingSpecificity = false, surface }: RuleOptions = {},
): void {
  for (const [component, records] of Object.entries(components)) {
    for (const [styleKey, record] of Object.entries(records)) {
      const selector = componentSelector(component, parseStyleKey(styleKey), surface)
      const { declarations, pseudoBlocks } = splitRecord(record)
      const expanded = expandDeclarations(component, declarations, resetInheritedPaddingSpecificity)
      if (expanded.length) rules.push(blockRule(selector, expanded))
      // These blocks skip the expansion, so padding under `:hover` is written as an ordinary
      // property even for a container.
      for (const [pseudo, block] of pseudoBlocks) {
        if (block.length) rules.push(blockRule(appendPseudoToSelectorList(selector, pseudo), block))
      }
    }
  }
}

export function blockRule(selector: string, declarations: readonly Declaration[]): string {
  const lines = declarations.map(([name, value]) => `    ${propertyName(name)}: ${value};`)
  return [`  ${selector} {`, ...lines, '  }'].join('\n')
}

/**
 * The property goes out as given, so callers pass `font-size`, not `fontSize`.
 */
export function lineRule(selector: string, property: string, value: string): string {
  return `  ${selector} { ${property}: ${value}; }`
}

function propertyName(name: string): string {
  // Custom property names are case-sensitive and must keep their spelling.
  return name.startsWith('--') ? name : kebabCase(name)
}

function splitRecord(record: StyleRecord) {
  const declarations: Declaration[] = []
  const pseudoBlocks: [pseudo: string, declarations: Declaration[]][] = []
  for (const [key, value] of Object.entries(record)) {
    // An object under a key without a leading colon matches neither branch and is left out.
    if (typeof value === 'string') declarations.push([key, value])
    else if (key.startsWith(':')) pseudoBlocks.push([key, Object.entries(value)])
  }
  return { declarations, pseudoBlocks }
}

/** Puts the variables of derived properties after the declarations that are written as they stand. */
function expandDeclarations(
  component: string,
  declarations: readonly Declaration[],
  resetInheritedSpecificity: boolean,
): Declaration[] {
  const derived: Declaration[] = []
  // For a spinner, `width: 12px` lands here, and only `--spinner-diameter: 12px` is written.
  const replaced = new Set<string>()
  let hasContainerPadding = false
  for (const [name, value] of declarations) {
    for (const entry of entriesFor(component, name)) {
      if (entry.expand === 'container' && CONTAINER_PADDING_PROPS.has(name)) hasContainerPadding = true
      if (entry.replaces) replaced.add(name)
      for (const variable of entry.vars ?? []) derived.push([variable, value])
    }
  }
  const kept = declarations.filter(([name]) => !replaced.has(name))
  if (!hasContainerPadding) return [...kept, ...derived]
  const isPadding = ([name]: Declaration) => CONTAINER_PADDING_PROPS.has(name)
  // Padding is merged in record order, wherever it stood: `padding: 8px` and then `paddingTop:
  // 2px` on a card gives 2px at the block start and 8px on the other sides.
  return [
    ...kept.filter((declaration) => !isPadding(declaration)),
    ...expandContainerPadding(component, parsePadding(kept.filter(isPadding)), resetInheritedSpecificity),
    ...derived,
  ]
}

/** Every kind of padding follows what is registered for `padding`. */
function entriesFor(component: string, property: string) {
  const own = getDerivedVars(component, property)
  const isSide =
    property !== 'padding' && (PADDING_PROPS.has(property) || property in PHYSICAL_BLOCK_PADDING_PROPS)
  return isSide ? [...own, ...getDerivedVars(component, 'padding')] : own
}
