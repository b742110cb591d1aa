import type { TemplatePlanContent, TemplateStructure } from '../../../shared/templates/index.ts'

/** By these the author knows variables and choices, also once the template has changed or is gone. */
export const labelsOf = ({
  templateParameters = [],
  choices = [],
}: TemplateStructure): Pick<TemplatePlanContent, 'parameterLabels' | 'choiceLabels'> => ({
  parameterLabels: Object.fromEntries(templateParameters.map(({ key, label }) => [key, label])),
  choiceLabels: Object.fromEntries(choices.map(({ id, label }) => [id, label])),
})
