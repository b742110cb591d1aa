/*
 * Shows which skills a call has loaded or searched for, with links to them. The arguments tell
 * what was asked for and the result tells what was found; the label prefers the found titles and
 * falls back on the requested names while there are none. References that could not be found are
 * named at the end of the row, and a failed call goes to the generic renderer.
 */
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { isRecord, parsedRecord } from '../../../../shared/json.ts'
import { useTranslation } from '../../../shell/index.ts'
import type { ArtifactTabRef } from '../../artifact-kinds.ts'
import { ArtifactLink } from '../artifact-link.tsx'
import { GenericToolRenderer } from '../generic-tool.tsx'
import { toolLabelKey } from '../registry.ts'
import { hasFailed, recordsOf, textOf } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'

/**
 * Limits only the list: of 25 loaded skills 20 get a row, while the label still names all 25.
 */
const MAX_ROWS = 20

/** The skills that the assistant has loaded, or looked through. */
export function SkillsReadRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  if (hasFailed(item)) return <GenericToolRenderer item={item} />
  const { name, reference, query, ...given } = parsedRecord(item.argsText)
  const result = parsedRecord(item.resultPreview)
  // Earlier versions loaded one at a time, and models wrote "null" where they wanted no reference.
  const hasReference = !/^(?:null|undefined)$/i.test(String(reference).trim())
  // Always a flat list, whether names is a list, a single value or absent. Without it, name "plot"
  // and reference "beats" become ["plot/beats"], and a reference of "null" leaves ["plot"].
  const names = [given.names ?? [name, hasReference && reference].filter(textOf).join('/')].flat()
  // Keeps duplicates, because missing pairs each record with the requested name at the same index;
  // skills is the list without them.
  const found = recordsOf(result.items)
  // A reference that doesn't exist is answered with its skill, which may have been asked for as well.
  const skills = [...new Map(found.map((skill) => [keyOf(skill), skill])).values()]
  const isLoading = item.toolName === 'read_skill'
  const about = isLoading
    ? (skills.length > 0 ? skills.map(titleOf) : names.map(textOf)).filter(Boolean)
    : [textOf(query)].filter(Boolean)
  // A result without items is itself the only record. This relies on records coming in the order
  // of names.
  const missing = (result.items ? found : [result]).flatMap(
    ({ missingReference, referenceFallback }, index) => {
      // A fallback means that the skill came in place of its reference, whose name is then taken
      // from the request: "plot/beats/one" gives "beats/one", everything after the first slash.
      const [, ...wanted] = (isRecord(referenceFallback) && textOf(names[index])?.split('/')) || []
      return textOf(missingReference) ?? textOf(wanted.join('/')) ?? []
    },
  )
  return (
    <ToolDisclosure
      item={item}
      label={[t(toolLabelKey(item.toolName)), about.join(t('ai.assistant.ask.separator'))]
        .filter(Boolean)
        .join(' · ')}
      trailing={
        missing.length > 0 &&
        t('ai.assistant.skill.referenceMissing', { reference: missing.join(t('ai.assistant.ask.separator')) })
      }
    >
      {skills.length > 0 && (
        <ul className="mt-2 flex flex-col gap-2 ps-5">
          {skills.slice(0, MAX_ROWS).map((skill) => (
            <li key={keyOf(skill)}>
              <ArtifactLink artifact={artifactOf(skill)}>{titleOf(skill)}</ArtifactLink>
              <p className="line-clamp-2 text-(length:--text-supporting-size) text-(--color-text-secondary)">
                {textOf(skill.description)}
              </p>
            </li>
          ))}
        </ul>
      )}
    </ToolDisclosure>
  )
}

type Found = Record<string, unknown>

const titleOf = ({ displayName, name }: Found): string | undefined => textOf(displayName) ?? textOf(name)

/** Two skills may be called the same, and a reference stands beside its skill. */
const keyOf = (skill: Found): string => `${String(skill.id)} ${titleOf(skill)}`

function artifactOf(skill: Found): ArtifactTabRef | undefined {
  // Without an id there is nothing to link to, so the title gets no artifact.
  const id = textOf(skill.id)
  return id === undefined ? undefined : { kind: 'skill', id, title: titleOf(skill) }
}
