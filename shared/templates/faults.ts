/** Where in a template something stands: names of fields and places in lists, from the template itself on. */
export type TemplatePath = readonly (string | number)[]

/**
 * Every rule that a template can break, in words for the assistant's model. Pages say it in their own, by the name of
 * the rule. `{name}` and its like stand for the values that come with the fault.
 */
const MESSAGES = {
  // In a text
  malformedDirective: 'Unsupported or malformed template directive.',
  nestedTooDeeply: 'Template conditions are nested too deeply.',
  unexpectedElse: 'Unexpected template else.',
  unexpectedEndif: 'Unexpected template endif.',
  unclosedCondition: 'Unclosed template condition.',
  valueMissing: 'Missing template value: {name}',
  choiceMissing: 'Missing template choice: {name}',

  // In what the texts belong to
  noProducts: 'A template must contain at least one project product.',
  noStructure: 'A template requires project products.',
  parameterKey: 'Template parameter keys must be identifiers.',
  parameterRepeated: 'Duplicate template parameter.',
  choiceKey: 'Template choice keys must be identifiers.',
  choiceRepeated: 'Duplicate template choice.',
  assetType: 'Asset type must match its template category.',
  assetField: 'Asset field {field} is only available for {type}.',
  identityRepeated: 'Duplicate template identity.',
  choiceCycle: 'Cyclic template choice dependency.',
  choiceUnknown: 'Unknown template choice: {name}',
  replacementParameter: 'Replacement requires a declared parameter: {name}',
  choiceTarget: 'Unknown template choice target: {target} (choice {name})',
  whenUnknown:
    'when must reference an omittable choices[].id, not a story time; omit when for unconditional content.',
  parameterUndeclared: 'Undeclared template parameter: {name}',
  optionUnknown: 'Unknown optional choice: {name}',
  identityMissing:
    'Scaffold assets require stable identities; skills require a real skillId or a complete bodyTemplate.',
  taskSection: 'Task {id} references missing sectionId: {name}',
  relationshipEnd: 'Relationship {id} references missing asset: {name}',
  sectionRepeated: 'Duplicate section identity.',
  contentLimit: 'Template exceeds the content limit.',
  sectionOmitted: 'Only supporting sections can be omitted, using a declared optional choice.',
  sectionReference: 'Sections reference an undeclared parameter or optional choice.',
  beatSection:
    'Use sections[].id for a method section, not a volume or chapter ID; omit sectionId when none applies.',
  beatAfter:
    'Use another beats[].id; after cannot reference assets or volumes. Use [] when no predecessor applies.',
  timelineRepeated: 'Duplicate timeline identity.',
  timelineEnd: 'Timeline end must not precede start.',
  timelineCycle: 'Timeline relationships must not form a cycle.',

  // Once values and choices are filled in
  parameterUnknown: 'Unknown template parameter: {name}',
  dependencyOmitted: 'Choice requires an omitted dependency: {name}',
  relationshipUnresolved: 'Omission leaves an unresolved relationship; adjust the linked choice.',
  nothingLeft: 'Omission leaves no project product.',
  mechanismOmitted:
    'Omission leaves a mechanism, beat or goal dependency. Mark its dependent content with the same optional choice.',
  directivesLeft: 'The resolved plan still contains template directives.',

  // Where a novel is to be made of it
  titleMissing: 'The novel needs a title.',
  assetUnnamed: 'Every person, place or thing needs a name.',
  assetRepeated: 'Two assets are called "{name}". Give each a name of its own.',
  assetImportance: 'The importance of "{name}" must be 1, 3 or 5.',
  volumeUntitled: 'Volume {number} needs a title.',
  chapterUntitled: 'Chapter {number} of "{name}" needs a title.',
  taskIncomplete: 'Every writing task needs a title and a goal.',
  relationshipUnlabelled: 'The relationship between "{from}" and "{to}" needs a label.',
  relationshipToItself: 'A relationship joins "{name}" with itself.',
  relationshipRepeated: 'The relationship "{label}" between "{from}" and "{to}" stands there twice.',
  skillIncomplete: 'The skill "{name}" needs a description and instructions.',
  textTooLong: 'With the values filled in, "{name}" is longer than {limit} characters.',
  skillMissing: 'The skill "{name}" is no longer installed, or cannot be used by a novel.',
  skillsFull: 'There is no room for {count} more skills.',
  skillsTooLong:
    'The skills of the novel say too much of themselves. Leave out "{name}" or shorten its description.',
} as const

export type TemplateFaultCode = keyof typeof MESSAGES
export type TemplateFaultValues = Record<string, string | number>

export class TemplateError extends Error {
  override name = 'TemplateError'
  readonly code: TemplateFaultCode
  readonly values: TemplateFaultValues
  /** Empty where the fault has no place. */
  path: TemplatePath

  constructor(code: TemplateFaultCode, values: TemplateFaultValues = {}, path: TemplatePath = []) {
    super(MESSAGES[code].replace(/\{(\w+)\}/g, (written, name: string) => String(values[name] ?? written)))
    this.code = code
    this.values = values
    this.path = path
  }
}

/** A variable has no value, or a blank one. */
export class MissingTemplateValueError extends TemplateError {
  readonly key: string

  constructor(key: string) {
    super('valueMissing', { name: key })
    this.key = key
  }
}

/** Says of a fault without a place that it stands here. */
export function placed<T>(path: TemplatePath, run: () => T): T {
  try {
    return run()
  } catch (error) {
    if (error instanceof TemplateError && error.path.length === 0) error.path = path
    throw error
  }
}

/** Several faults at once, so that nobody has to mend them one by one. */
export class TemplateFaultsError extends Error {
  override name = 'TemplateFaultsError'
  readonly faults: readonly TemplateError[]

  constructor(faults: readonly TemplateError[]) {
    super(faults.map(({ message }) => message).join('\n'))
    this.faults = faults
  }
}
