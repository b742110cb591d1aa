/** A result without the members that say nothing: a model pays for each of them. */
export function withoutEmpty(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutEmpty)
  if (typeof value !== 'object' || value === null) return value
  const members = Object.entries(value).filter(
    ([, member]) => member !== null && member !== '' && !(Array.isArray(member) && !member.length),
  )
  return Object.fromEntries(members.map(([name, member]) => [name, withoutEmpty(member)]))
}
