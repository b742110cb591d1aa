/*
 * Turns the code of a template fault into a translated sentence for the author. `KEYS` picks the
 * message, several codes may share one, and the values of the fault go along to fill it in.
 */
import type { TemplateFaultCode, TemplateFaultValues } from '../../../shared/templates/index.ts'
import type { MessageKey } from '../i18n/translate.ts'
import type { Translate } from '../i18n/use-translation.ts'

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

/**
 * As `KEYS` is partial, a code without an entry passes the type check and gets the general
 * message. `mechanismOmitted`, for one, reads like `dependencyOmitted`: both give
 * 'templates.fault.choices'.
 */
export const templateFaultText = (
  t: Translate,
  { code, values }: { code: TemplateFaultCode; values: TemplateFaultValues },
): string => t(KEYS[code] ?? 'templates.fault.other', values)
