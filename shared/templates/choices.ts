import type { TemplateStructure } from './schema.ts'

/** Switches an optional part on or off, with all that it needs, or that needs it. */
export function switchChoice(
  { choices = [] }: Pick<TemplateStructure, 'choices'>,
  selections: Readonly<Record<string, boolean>>,
  id: string,
  isOn: boolean,
): Record<string, boolean> {
  const next = new Map(Object.entries(selections))
  const visit = (changed: string) => {
    if (next.get(changed) === isOn) return
    next.set(changed, isOn)
    const along = isOn
      ? (choices.find((choice) => choice.id === changed)?.dependsOn ?? [])
      : choices.filter(({ dependsOn }) => dependsOn.includes(changed)).map((choice) => choice.id)
    for (const other of along)
      if (choices.some((choice) => choice.id === other && choice.kind === 'omittable')) visit(other)
  }
  visit(id)
  return Object.fromEntries(next)
}
