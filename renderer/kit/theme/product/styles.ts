import { tokenDefaults } from '../tokens/defaults.ts'
import { lightDark, type TokenValue } from '../tokens/token-value.ts'
import { localTokens } from './local-tokens.ts'

export function productStyles(): string {
  const text = (value: TokenValue) => (typeof value === 'string' ? value : lightDark(value[0], value[1]))
  const declarations = Object.entries({ ...tokenDefaults, ...localTokens }).map(
    ([name, value]) => `${name}: ${text(value)};`,
  )
  return `@layer velmor-theme { :root { ${declarations.join('\n')} } }\n${tailwindTheme()}`
}

/** Tells Tailwind the names of the tokens, so that `bg-surface` or `text-cat-item` read them. It emits no values. */
function tailwindTheme(): string {
  const names: Record<string, string> = { '--spacing': '4px' }
  for (const token of Object.keys({ ...tokenDefaults, ...localTokens })) {
    const [, group, name] =
      /^--(color|radius|shadow|ease|font-weight|font-size|font-family|cat|heat|mark)-(.+)$/.exec(token) ?? []
    if (!group) continue
    names[`--${TAILWIND_GROUPS[group] ?? group}-${name}`] = `var(${token})`
  }
  const lines = Object.entries(names).map(([name, value]) => `${name}: ${value};`)
  return `@theme inline reference { ${lines.join('\n')} }`
}

const TAILWIND_GROUPS: Record<string, string> = {
  'font-size': 'text',
  'font-family': 'font',
  cat: 'color-cat',
  heat: 'color-heat',
  mark: 'color-mark',
}
