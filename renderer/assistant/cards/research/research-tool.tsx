/*
 * Describes one step of work on a report or a template in a single line. The tool and its action
 * pick the wording, and the arguments supply the name of the thing worked on. A failed call keeps
 * that line and gets the reason as a note.
 */
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { isRecord, parsedRecord } from '../../../../shared/json.ts'
import { type MessageKey, useTranslation } from '../../../shell/index.ts'
import { toolFailureKey } from '../failures.ts'
import { hasFailed, textOf } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'

/** What each call does, by its tool and its action; the last one stands for all others. */
const LABELS: Record<string, Record<string, MessageKey>> = {
  write_deconstruction_report: {
    save_draft: 'ai.assistant.deconstruction.saveDraft',
    publish: 'ai.assistant.deconstruction.publish',
    other: 'ai.assistant.deconstruction.review',
  },
  manage_template: {
    begin: 'ai.assistant.deconstruction.templateBegin',
    upsert_mechanism: 'ai.assistant.deconstruction.mechanismSave',
    publish: 'ai.assistant.deconstruction.templatePublish',
    other: 'ai.assistant.deconstruction.templateEdit',
  },
  manage_template_components: {
    upsert: 'ai.assistant.deconstruction.componentSave',
    remove: 'ai.assistant.deconstruction.componentRemove',
    get: 'ai.assistant.deconstruction.componentRead',
    other: 'ai.assistant.deconstruction.templateEdit',
  },
}

/** One line of the work on a report or a template, with what it is about. */
export function ResearchToolRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const { action, title, mechanism, component } = parsedRecord(item.argsText)
  // The tool must have a row in the table above; for another name this is undefined, and the
  // own-key check below throws.
  const labels = LABELS[item.toolName]!
  // For manage_template, "begin" is found as it is, while a missing or unlisted action becomes
  // "other". Each row therefore needs an "other" entry.
  const key = typeof action === 'string' && Object.hasOwn(labels, action) ? action : 'other'
  // A component may carry its fields under `value` or directly; both forms end up in the same
  // variable.
  const whole = isRecord(component) ? component : {}
  const value = isRecord(whole.value) ? whole.value : whole
  const named = [
    isRecord(mechanism) ? mechanism.title : undefined,
    value.title,
    value.label,
    value.name,
    title,
  ]
  // The order above decides: the first text that isn't blank wins, so the call's own title is the
  // last resort.
  const name = named.map(textOf).find(Boolean)
  const isFailed = hasFailed(item)
  return (
    <ToolDisclosure
      item={item}
      hasFailed={isFailed}
      label={
        <>
          {t(labels[key]!)}
          {name && <span className="manuscript ms-2 text-(--color-text-secondary)">{name}</span>}
        </>
      }
      note={isFailed && t(toolFailureKey(item))}
    />
  )
}
