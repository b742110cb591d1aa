/*
 * Turns a template and its author's answers into the texts and parts that a novel gets, or throws
 * a `TemplateError`. `resolveTemplate` settles the answers with `fillDefaults`, then `fill` walks
 * the structure and the kept sections, dropping list items whose choice is off and rendering
 * texts. The checks on relationships, products and dependencies follow, since they ask what is
 * left. The search for leftover signs comes last, because it needs the finished result.
 */
import { isRecord } from '../json.ts'
import { checkSectionCondition, namesOf, validateTemplateScaffold } from './checks.ts'
import { placed, TemplateError, type TemplatePath } from './faults.ts'
import { holdsDirective, renderTemplate } from './language.ts'
import { hasTemplateProducts, listTemplateAssets } from './products.ts'
import type { TemplateSection, TemplateStructure } from './schema.ts'

/** Without variables and choices: every text is what the novel gets. */
export type ResolvedStructure = Omit<TemplateStructure, 'templateParameters' | 'choices'>

export interface ResolvedTemplate {
  structure: ResolvedStructure
  sections: TemplateSection[]
}

export type TemplateValues = Readonly<Record<string, string>>
export type TemplateSelections = Readonly<Record<string, boolean>>

interface Filling {
  values: TemplateValues
  selections: TemplateSelections
}

/** The template with these values and without what was switched off. What nobody has said follows its default. */
export function resolveTemplate(
  structure: TemplateStructure,
  sections: readonly TemplateSection[],
  values: TemplateValues = {},
  selections: TemplateSelections = {},
): ResolvedTemplate {
  validateTemplateScaffold(
    structure,
    sections.map(({ id }) => id),
  )
  const filling = fillDefaults(structure, values, selections)
  // Taken out here, the questions are neither rendered nor handed on with the result.
  const { templateParameters: _parameters, choices: _choices, ...products } = structure
  const resolved = fill(products, filling, ['structure']) as ResolvedStructure
  const assetIds = new Set(listTemplateAssets(resolved).map(({ asset }) => asset.id))
  // Looks at the assets that stayed: with `romance` off, a lover under `when: 'romance'` is gone,
  // and a bond to them without a `when` of its own fails here.
  if (resolved.relationshipsTemplate?.some(({ from, to }) => !assetIds.has(from) || !assetIds.has(to)))
    throw new TemplateError('relationshipUnresolved')
  // Asked after filling, because switched off choices can empty a structure that had products
  // before.
  if (!hasTemplateProducts(resolved)) throw new TemplateError('nothingLeft')

  const names = namesOf(structure)
  const kept = sections.flatMap((section, index) => {
    // Stands before the lookup below, where a name without an entry reads as undefined and drops
    // the section.
    checkSectionCondition(section, names, index)
    if (section.when !== undefined && !filling.selections[section.when]) return []
    // `index` counts in the list as given, so a fault keeps the section's place in the template
    // even when earlier ones were dropped.
    return fill(section, filling, ['sections', index]) as TemplateSection
  })
  checkDependencies(resolved, new Set(kept.map(({ id }) => id)))
  const result = { structure: resolved, sections: kept }
  refuseDirectives(result, filling.values)
  return result
}

/** Every parameter with its value, and every optional part with whether it stays. */
export function fillDefaults(
  { templateParameters = [], choices = [] }: TemplateStructure,
  values: TemplateValues,
  selections: TemplateSelections,
): Filling {
  const filledIn = new Map(templateParameters.map(({ key, defaultValue }) => [key, defaultValue]))
  for (const [name, value] of Object.entries(values)) {
    if (!filledIn.has(name)) throw new TemplateError('parameterUnknown', { name })
    filledIn.set(name, value)
  }
  // Replaceable choices can not be switched; naming one in `selections` ends in `optionUnknown`.
  const options = choices.filter(({ kind }) => kind === 'omittable')
  const selected = new Map(options.map(({ id, defaultEnabled = true }) => [id, defaultEnabled]))
  for (const [name, isOn] of Object.entries(selections)) {
    if (!selected.has(name)) throw new TemplateError('optionUnknown', { name })
    selected.set(name, isOn)
  }
  // A replaceable choice has no entry, so `get` gives undefined and it does not count as off.
  const isOff = (id: string) => selected.get(id) === false
  // If `wedding` depends on `romance` and only `romance` is set to false, `wedding` keeps its
  // default of true and is the one that the error names.
  const broken = choices.find(({ id, dependsOn }) => !isOff(id) && dependsOn.some(isOff))
  if (broken) throw new TemplateError('dependencyOmitted', { name: broken.id })
  return { values: Object.fromEntries(filledIn), selections: Object.fromEntries(selected) }
}

/**
 * Builds new lists and objects on its way down, so the given template stays unchanged. A `when`
 * drops items of a list; on any other object the field is merely removed.
 */
function fill(value: unknown, filling: Filling, path: TemplatePath): unknown {
  if (typeof value === 'string')
    return holdsDirective(value)
      ? placed(path, () => renderTemplate(value, filling.values, filling.selections))
      : value
  if (Array.isArray(value))
    return value.flatMap((item: unknown, index) =>
      isRecord(item) && typeof item.when === 'string' && !filling.selections[item.when]
        ? []
        : [fill(item, filling, [...path, index])],
    )
  if (!isRecord(value)) return value
  return Object.fromEntries(
    Object.entries(value)
      .filter(([field]) => field !== 'when')
      .map(([field, item]) => [field, fill(item, filling, [...path, field])]),
  )
}

function checkDependencies(
  { beats = [], tasksTemplate = [] }: ResolvedStructure,
  sections: Set<string>,
): void {
  const beatIds = new Set(beats.map(({ id }) => id))
  // An absent `sectionId` asks for nothing, so it can not be broken.
  const isGone = (id: string | undefined) => id !== undefined && !sections.has(id)
  const isBroken =
    beats.some(({ sectionId, after }) => isGone(sectionId) || after.some((id) => !beatIds.has(id))) ||
    tasksTemplate.some(({ sectionId }) => isGone(sectionId))
  if (isBroken) throw new TemplateError('mechanismOmitted')
}

/** A value could bring in signs that the template itself may not have. */
function refuseDirectives(result: ResolvedTemplate, values: TemplateValues): void {
  const isLeft = (text: string) => text.includes('{{') || text.includes('{%')
  const holds = (value: unknown): boolean =>
    typeof value === 'string'
      ? isLeft(value)
      : typeof value === 'object' && value !== null && Object.values(value).some(holds)
  if (!holds(result)) return
  // With `hero` set to `{{x}}` the error names `hero`. Where no single value holds a sign, it goes
  // without a name.
  const name = Object.keys(values).find((key) => isLeft(values[key]!))
  throw new TemplateError('directivesLeft', name === undefined ? {} : { name })
}
