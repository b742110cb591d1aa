/*
 * Checks that the parts of a template fit together, and stops at the first fault with a
 * TemplateError that carries a code, values and a path. The scaffold check goes from products and
 * names through assets, ids, choices and texts to references, gathering ids on the way for the
 * choices to look up. Sections are checked apart from it, against names that the caller passes in,
 * as `namesOf` yields them. Nothing is returned, so coming back without an error is the result.
 */
import { isRecord } from '../json.ts'
import { ASSET_OWN_TEXTS } from '../story/index.ts'
import { placed, TemplateError, type TemplatePath } from './faults.ts'
import { holdsDirective, isTemplateName, templateReferences } from './language.ts'
import { hasTemplateProducts, listTemplateAssets } from './products.ts'
import { TEMPLATE_ASSET_GROUPS, type TemplateSection, type TemplateStructure } from './schema.ts'

// What of a template belongs together. Everything here throws the first fault that it finds.

interface Names {
  parameters: ReadonlySet<string>
  /** Only what can be left out: a part that a parameter replaces is always there. */
  options: ReadonlySet<string>
}

export const namesOf = ({ templateParameters = [], choices = [] }: TemplateStructure): Names => ({
  parameters: new Set(templateParameters.map(({ key }) => key)),
  options: new Set(choices.filter(({ kind }) => kind === 'omittable').map(({ id }) => id)),
})

/**
 * Sections and items share one space of ids: with a section "a" handed in, a beat "a" fails as
 * identityRepeated.
 */
export function validateTemplateScaffold(
  structure: TemplateStructure,
  sectionIds: readonly string[] = [],
): void {
  if (!hasTemplateProducts(structure)) fail('noProducts')
  checkNames(structure)
  checkAssets(structure)
  const items = listItems(structure)
  const ids = new Set(sectionIds)
  for (const { id, path } of items) {
    // An absent id passes here; only scaffold version 2 demands one, in `checkIdentities`.
    if (id === undefined) continue
    if (ids.has(id)) fail('identityRepeated', { name: id }, path)
    ids.add(id)
  }
  // By now `ids` holds sections and items alike, so a choice may target either. This must follow
  // the loop, or targets would seem unknown.
  checkChoices(structure, ids)
  checkTexts(structure, namesOf(structure), STRUCTURE)
  if (structure.scaffoldVersion === 2) checkIdentities(structure, items)
  // Takes the section ids alone, not `ids`: a task that names a beat as its section has to fail.
  checkReferences(structure, new Set(sectionIds))
}

const STRUCTURE: TemplatePath = ['structure']
const at = (...path: TemplatePath): TemplatePath => [...STRUCTURE, ...path]

/**
 * The declared `never` lets the compiler narrow after a call, as `checkChoices` needs once it has
 * ruled out a missing choice.
 */
function fail(...fault: ConstructorParameters<typeof TemplateError>): never {
  throw new TemplateError(...fault)
}

function checkNames({ templateParameters = [], choices = [] }: TemplateStructure): void {
  const check = (
    names: readonly string[],
    list: 'templateParameters' | 'choices',
    field: string,
    [wrong, repeated]: ['parameterKey', 'parameterRepeated'] | ['choiceKey', 'choiceRepeated'],
  ) => {
    for (const [index, name] of names.entries()) {
      if (!isTemplateName(name)) fail(wrong, { name }, at(list, index, field))
      // `indexOf` finds the first place of a name. In ["a", "b", "a"] index 2 gets 0, so the path
      // points at the repetition and not at the first use.
      if (names.indexOf(name) < index) fail(repeated, { name }, at(list, index, field))
    }
  }
  const keys = templateParameters.map(({ key }) => key)
  check(keys, 'templateParameters', 'key', ['parameterKey', 'parameterRepeated'])
  const ids = choices.map(({ id }) => id)
  check(ids, 'choices', 'id', ['choiceKey', 'choiceRepeated'])
}

function checkAssets(structure: TemplateStructure): void {
  const assets = listTemplateAssets(structure)
  const pathOf = ({ group, index }: (typeof assets)[number], field: string) =>
    at('assetTemplates', group, index, field)
  for (const place of assets)
    if (place.asset.type !== TEMPLATE_ASSET_GROUPS[place.group].type)
      fail('assetType', {}, pathOf(place, 'type'))
  for (const place of assets)
    for (const [type, field] of Object.entries(ASSET_OWN_TEXTS))
      if (place.asset[field] !== undefined && place.asset.type !== type)
        fail('assetField', { field, type }, pathOf(place, field))
}

interface Item {
  /**
   * Kept even when undefined, so that `checkIdentities` can name the place where an id is missing.
   */
  id: string | undefined
  path: TemplatePath
}

/** All that has an id of its own, apart from sections. */
function listItems(structure: TemplateStructure): Item[] {
  const of = (
    list:
      | 'phases'
      | 'beats'
      | 'volumesOutlineTemplate'
      | 'plotlinesTemplate'
      | 'tasksTemplate'
      | 'skillsTemplate'
      | 'relationshipsTemplate',
  ): Item[] => (structure[list] ?? []).map(({ id }, index) => ({ id, path: at(list, index) }))
  const assets = listTemplateAssets(structure).map(({ asset: { id }, group, index }) => ({
    id,
    path: at('assetTemplates', group, index),
  }))
  return [
    ...of('phases'),
    ...of('beats'),
    ...assets,
    ...of('volumesOutlineTemplate'),
    ...of('plotlinesTemplate'),
    ...of('tasksTemplate'),
    ...of('skillsTemplate'),
    ...of('relationshipsTemplate'),
  ]
}

/**
 * Walks the dependencies depth first. If "a" needs "b" and "b" needs "a", the walk meets "a" again
 * while it is in `visiting` but not in `done`, and reports the cycle at the `dependsOn` of "b".
 */
function checkChoices(structure: TemplateStructure, targets: ReadonlySet<string>): void {
  const { choices = [], templateParameters = [] } = structure
  const visiting = new Set<string>()
  const done = new Set<string>()
  const visit = (id: string, askedBy: TemplatePath) => {
    // Must come before the test for a cycle: ids are never taken out of `visiting`, so a choice
    // that two others need would otherwise look like a circle.
    if (done.has(id)) return
    if (visiting.has(id)) fail('choiceCycle', { name: id }, askedBy)
    const index = choices.findIndex((choice) => choice.id === id)
    // For an unknown id the index is -1, which yields undefined and leads to the fault below.
    const choice = choices[index]
    if (!choice) fail('choiceUnknown', { name: id }, askedBy)
    visiting.add(id)
    for (const needed of choice.dependsOn) visit(needed, at('choices', index, 'dependsOn'))
    const isDeclared = templateParameters.some(({ key }) => key === choice.parameterKey)
    if (choice.kind === 'replaceable' && !isDeclared)
      fail('replacementParameter', { name: id }, at('choices', index, 'parameterKey'))
    const target = choice.targetIds.find((targetId) => !targets.has(targetId))
    if (target !== undefined) fail('choiceTarget', { target, name: id }, at('choices', index, 'targetIds'))
    done.add(id)
  }
  for (const [index, { id }] of choices.entries()) visit(id, at('choices', index))
}

/** Every text of it must be one that can be rendered, and name only what is declared. */
function checkTexts(value: unknown, { parameters, options }: Names, path: TemplatePath): void {
  if (typeof value === 'string') {
    // Holds for a field called `when` at any depth. Its whole text is the id of an option, so a
    // replaceable choice is refused here.
    if (path.at(-1) === 'when' && !options.has(value)) fail('whenUnknown', { name: value }, path)
    if (!holdsDirective(value)) return
    const named = placed(path, () => templateReferences(value))
    const parameter = named.parameters.find((name) => !parameters.has(name))
    if (parameter !== undefined) fail('parameterUndeclared', { name: parameter }, path)
    const option = named.choices.find((name) => !options.has(name))
    if (option !== undefined) fail('optionUnknown', { name: option }, path)
  } else if (Array.isArray(value)) {
    // Each step gets a new path array, so a fault keeps the exact place of its text. Numbers,
    // booleans and null match no branch and pass.
    for (const [index, item] of value.entries()) checkTexts(item, { parameters, options }, [...path, index])
  } else if (isRecord(value)) {
    for (const [field, item] of Object.entries(value))
      checkTexts(item, { parameters, options }, [...path, field])
  }
}

function checkIdentities({ skillsTemplate = [] }: TemplateStructure, items: readonly Item[]): void {
  const nameless = items.find(({ id }) => id === undefined)
  if (nameless) fail('identityMissing', {}, nameless.path)
  // A skill needs a `skillId` or a body; one of only spaces counts as none.
  const empty = skillsTemplate.findIndex(({ skillId, bodyTemplate }) => !skillId && !bodyTemplate?.trim())
  if (empty >= 0) fail('identityMissing', {}, at('skillsTemplate', empty, 'bodyTemplate'))
}

function checkReferences(structure: TemplateStructure, sectionIds: ReadonlySet<string>): void {
  const { tasksTemplate = [], relationshipsTemplate = [] } = structure
  for (const [index, { id, sectionId }] of tasksTemplate.entries())
    if (sectionId !== undefined && !sectionIds.has(sectionId))
      fail('taskSection', { id, name: sectionId }, at('tasksTemplate', index, 'sectionId'))
  const assetIds = new Set(listTemplateAssets(structure).map(({ asset }) => asset.id))
  for (const [index, relationship] of relationshipsTemplate.entries()) {
    // `from` is looked at first, so it is the end reported when both are unknown.
    const end = (['from', 'to'] as const).find((side) => !assetIds.has(relationship[side]))
    if (end)
      fail(
        'relationshipEnd',
        { id: relationship.id, name: relationship[end] },
        at('relationshipsTemplate', index, end),
      )
  }
}

/** Only what supports a mechanism may be left out, never the mechanism itself. */
export function checkSectionCondition(
  { when, mechanismRole }: TemplateSection,
  { options }: Names,
  index: number,
): void {
  // A core section fails with any `when`, even one that names a declared option.
  if (when !== undefined && (!options.has(when) || mechanismRole === 'core'))
    fail('sectionOmitted', {}, ['sections', index, 'when'])
}

export function validateTemplateSections(sections: readonly TemplateSection[], names: Names): void {
  // Runs over all sections before their texts, so a bad `when` of a section is reported as
  // sectionOmitted and not as whenUnknown.
  for (const [index, section] of sections.entries()) checkSectionCondition(section, names, index)
  try {
    checkTexts(sections, names, ['sections'])
  } catch (error) {
    if (!(error instanceof TemplateError)) throw error
    const { code, values, path } = error
    const isUndeclared = code === 'parameterUndeclared' || code === 'optionUnknown'
    // Both kinds of undeclared name become one code for sections, with values and path kept; other
    // template faults go on unchanged.
    throw isUndeclared ? new TemplateError('sectionReference', values, path) : error
  }
}
