/*
 * Finds and renames the parameters of a template by walking through all its nested values. A
 * parameter is named in two ways: as the whole value of a parameterKey field, or by a variable
 * directive within a text. The listing and the renaming each have their own walk but share
 * namedBy, and must agree on both ways, or a rename would miss uses that the list shows.
 */
import { isRecord } from '../../shared/json.ts'
import {
  cutTemplateText,
  holdsDirective,
  isTemplateName,
  readDirective,
  type TemplatePath,
  type TemplateStructure,
} from '../../shared/templates/index.ts'

/** A text of a template that names a parameter, and how often it does. */
export interface ParameterUse {
  path: TemplatePath
  count: number
}

/**
 * Undefined for plain text and for directives of any other kind, so those are neither counted nor
 * renamed.
 */
const namedBy = (piece: string): string | undefined => {
  const directive = readDirective(piece)
  return directive?.kind === 'variable' ? directive.value : undefined
}

/** Where each parameter is used, all in one pass. */
export function listParameterUses(template: object): Map<string, ParameterUse[]> {
  const uses = new Map<string, ParameterUse[]>()
  const visit = (value: unknown, path: TemplatePath) => {
    if (typeof value === 'string') {
      // Counted for each text on its own: one that names hero twice gives a single use with count
      // 2, and a second text adds another use with its own path.
      const counts = new Map<string, number>()
      const names =
        path.at(-1) === 'parameterKey'
          ? [value]
          : holdsDirective(value)
            ? cutTemplateText(value).map(namedBy)
            : []
      for (const name of names) if (name !== undefined) counts.set(name, (counts.get(name) ?? 0) + 1)
      for (const [name, count] of counts) uses.set(name, [...(uses.get(name) ?? []), { path, count }])
    } else if (Array.isArray(value)) {
      for (const [index, item] of value.entries()) visit(item, [...path, index])
    } else if (isRecord(value)) {
      for (const [field, item] of Object.entries(value)) visit(item, [...path, field])
    }
  }
  visit(template, [])
  return uses
}

interface Parametrized {
  structure: TemplateStructure | null
}

/** With the parameter called otherwise wherever it is named. Undefined where it can't be called so. */
export function renameTemplateParameter<Template extends Parametrized>(
  template: Template,
  key: string,
  nextKey: string,
): Template | undefined {
  const parameters = template.structure?.templateParameters ?? []
  // The present name is refused as well, because the parameter itself is among those compared.
  if (!isTemplateName(nextKey) || parameters.some((other) => other.key === nextKey)) return undefined
  const rename = (value: unknown, field?: string): unknown => {
    if (typeof value === 'string') {
      if (field === 'parameterKey') return value === key ? nextKey : value
      const renamed = (piece: string) => (namedBy(piece) === key ? piece.replace(key, nextKey) : piece)
      // The pieces are joined with nothing between them, so the text stays the same only because
      // cutting it loses nothing.
      return holdsDirective(value) ? cutTemplateText(value).map(renamed).join('') : value
    }
    if (Array.isArray(value)) return value.map((item) => rename(item))
    if (!isRecord(value)) return value
    return Object.fromEntries(Object.entries(value).map(([name, item]) => [name, rename(item, name)]))
  }
  const renamed = rename(template) as Template
  // The walk leaves the declaration alone, since its key is neither a parameterKey field nor a
  // directive. It is changed here, or the renamed uses would point to nothing.
  return {
    ...renamed,
    structure: {
      ...renamed.structure!,
      templateParameters: renamed.structure!.templateParameters?.map((parameter) =>
        parameter.key === key ? { ...parameter, key: nextKey } : parameter,
      ),
    },
  }
}
