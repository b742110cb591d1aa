/*
 * Turns the codes of template problems into translated sentences. There are two tables, one for
 * faults met while filling a template in and one for issues in the template itself, and each has
 * its own function that looks up the code and hands the values on to the translation. Several
 * codes may share one text where the author has the same thing to do. Both tables are partial, so
 * a code without an entry still compiles and gets a general sentence: look here when a new code is
 * added.
 */
import type { TemplateFaultCode, TemplateFaultValues, TemplateIssue } from '../../shared/templates/index.ts'
import type { MessageKey, Translate } from '../shell/index.ts'

/** What an author can mend by what they fill in. All else is for whoever changes the template. */
const KEYS: Partial<Record<TemplateFaultCode, MessageKey>> = {
  valueMissing: 'templates.fault.valueMissing',
  directivesLeft: 'templates.fault.directivesLeft',
  nothingLeft: 'templates.fault.nothingLeft',
  dependencyOmitted: 'templates.fault.choices',
  relationshipUnresolved: 'templates.fault.choices',
  mechanismOmitted: 'templates.fault.choices',
  assetUnnamed: 'templates.fault.assetUnnamed',
  assetRepeated: 'templates.fault.assetRepeated',
  relationshipRepeated: 'templates.fault.relationshipRepeated',
  volumeUntitled: 'templates.fault.untitled',
  chapterUntitled: 'templates.fault.untitled',
  textTooLong: 'templates.fault.textTooLong',
  skillMissing: 'templates.fault.skillMissing',
  skillsFull: 'templates.fault.skillsFull',
  skillsTooLong: 'templates.fault.skillsTooLong',
}

/** What an author can mend in the template itself. */
const ISSUES: Partial<Record<TemplateIssue['code'], MessageKey>> = {
  empty: 'templates.fault.valueMissing',
  identityMissing: 'templates.fault.valueMissing',
  tooLong: 'common.refusal.tooLong',
  contentLimit: 'common.refusal.tooLong',
  tooMany: 'templates.fault.tooMany',
  malformedDirective: 'templates.fault.malformed',
  nestedTooDeeply: 'templates.fault.malformed',
  unexpectedElse: 'templates.fault.malformed',
  unexpectedEndif: 'templates.fault.malformed',
  unclosedCondition: 'templates.fault.malformed',
  noProducts: 'templates.fault.noProducts',
  noStructure: 'templates.fault.noProducts',
  parameterUndeclared: 'templates.fault.undeclared',
  sectionReference: 'templates.fault.undeclared',
  optionUnknown: 'templates.fault.undeclared',
  replacementParameter: 'templates.fault.chooseAgain',
  choiceTarget: 'templates.fault.chooseAgain',
  choiceUnknown: 'templates.fault.chooseAgain',
  whenUnknown: 'templates.fault.chooseAgain',
  relationshipEnd: 'templates.fault.chooseAgain',
  taskSection: 'templates.fault.chooseAgain',
  beatSection: 'templates.fault.chooseAgain',
  beatAfter: 'templates.fault.chooseAgain',
  choiceCycle: 'templates.fault.circle',
  timelineCycle: 'templates.fault.circle',
  sectionOmitted: 'templates.fault.core',
}

/** Why a template can't be saved yet. */
export const templateIssueText = (t: Translate, { code, values }: TemplateIssue): string =>
  t(ISSUES[code] ?? 'common.error.validation', values)

/**
 * Why a template can't be made into a novel yet. The two tables may answer the same code
 * differently: noStructure has no entry among the faults and becomes templates.fault.other here,
 * while as an issue it reads templates.fault.noProducts.
 */
export const templateFaultText = (
  t: Translate,
  { code, values }: { code: TemplateFaultCode; values: TemplateFaultValues },
): string => t(KEYS[code] ?? 'templates.fault.other', values)
