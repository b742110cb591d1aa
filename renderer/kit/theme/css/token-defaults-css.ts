import { tokenDefaults } from '../tokens/defaults.ts'
import { resolveTokenValue } from '../tokens/token-value.ts'
import { blockRule } from './component-rules.ts'

/**
 * The values that hold where no theme gives one. Every theme root declares them anew, so a nested theme
 * starts from the kit and not from the theme around it.
 */
export function generateDataTokenDefaultsCSS(): string {
  const declarations = Object.entries(tokenDefaults).map(
    ([name, value]) => [name, resolveTokenValue(value)] as const,
  )
  return blockRule(':where(:root, [data-velmor-theme])', declarations)
}
