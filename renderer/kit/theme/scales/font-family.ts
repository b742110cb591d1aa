/*
 * Turns the body, heading and code roles into CSS font stacks, leaving out the token of a role
 * that ends up with no stack. Headings borrow the body stack; code has no such fallback.
 */
import type { Typography, TypeRole } from './type-scale.ts'

export function buildFontFamilyTokens({ body, heading, code }: Typography): Record<string, string> {
  const bodyStack = familyOfRole(body)
  const headingStack = familyOfRole(heading) ?? bodyStack
  const codeStack = familyOfRole(code)
  return {
    ...(bodyStack && { '--font-family-body': bodyStack }),
    ...(headingStack && { '--font-family-heading': headingStack }),
    ...(codeStack && { '--font-family-code': codeStack }),
  }
}

function familyOfRole(role: TypeRole | undefined): string | undefined {
  const families = [role?.family, ...(role?.fallbacks ?? [])].filter((family) => family != null)
  return families.length ? buildFontFamily(families) : undefined
}

/** Generic families such as sans-serif lose their meaning in quotes, so only names that need them get them. */
export function buildFontFamily(families: readonly string[]): string {
  // Identifiers, names already quoted and var() references pass unchanged; "Source Serif 4"
  // contains spaces, so it gains quotes.
  const isPlain = /^(-?[a-z_][\w-]*|(["']).*\2|var\(.*\))$/i
  return families.map((family) => (isPlain.test(family) ? family : JSON.stringify(family))).join(', ')
}
