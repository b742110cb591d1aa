import {
  fillDefaults,
  listNovelFaults,
  type ResolvedStructure,
  resolveTemplate,
  type TemplateDetail,
  TemplateError,
} from '../../shared/templates/index.ts'
import { tinted } from './filled-text.tsx'

interface FilledTemplate {
  /** To be looked at, with the filled-in words tinted; absent while a choice stands in the way. */
  shown?: ResolvedStructure
  /** Why no novel can be made of it yet. */
  faults: readonly TemplateError[]
}

/** The template with what its author has filled in so far. A word that is still missing is shown by its name. */
export function fillTemplate(
  { structure, sections }: Pick<TemplateDetail, 'structure' | 'sections'>,
  given: Readonly<Record<string, string>>,
  choices: Readonly<Record<string, boolean>>,
): FilledTemplate {
  if (!structure) return { faults: [new TemplateError('noStructure')] }
  const labels = new Map(structure.templateParameters?.map(({ key, label }) => [key, label || key]))
  let shown: ResolvedStructure | undefined
  try {
    const { values } = fillDefaults(structure, given, choices)
    const shownValues = Object.fromEntries(
      Object.entries(values).map(([key, value]) => [
        key,
        tinted(withoutSigns(value).trim() || labels.get(key)!),
      ]),
    )
    shown = resolveTemplate(structure, sections, shownValues, choices).structure
    return {
      shown,
      faults: listNovelFaults(resolveTemplate(structure, sections, given, choices).structure),
    }
  } catch (error) {
    if (error instanceof TemplateError) return { shown, faults: [error] }
    throw error
  }
}

/** They would be refused, and the rest can still be looked at. */
const withoutSigns = (value: string) => value.replace(/\{(?=[{%])/g, '')
