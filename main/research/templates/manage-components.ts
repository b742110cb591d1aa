/*
 * Lets the model read and edit the components of a draft, one per call. A get only reads, and
 * answers either one whole component or short summaries. An upsert or remove takes the writable
 * draft, computes new components in memory and saves them, all within one write. The schema below
 * ties the required fields to the action, and run relies on that where it asserts that kind and
 * component are present.
 */
import { z } from 'zod'
import { isRecord } from '../../../shared/json.ts'
import { DocumentError } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { defineTool } from '../../tools/index.ts'
import {
  COMPONENT_KINDS,
  findComponent,
  listComponents,
  putComponent,
  removeComponent,
  summaryOf,
  unwrapped,
} from './components.ts'
import { requireTemplateDraft, requireWritableDraft, saveTemplateDraft } from './drafts.ts'

/**
 * This text only tells the model which fields exist. The checking is done by the schemas that
 * putComponent applies.
 */
const FIELDS = [
  'parameter {key, label, description, defaultValue}',
  'choice {kind: omittable|replaceable, label, purpose, question, parameterKey?, defaultEnabled?, targetIds?}',
  'asset {type: character|item|rule|faction|location|event, name, description, importance?: 1-5, role?}',
  'relationship {from, to: componentIds of assets, label}',
  'plotline {name, type?: main|sub|dark, intentSummary, opposition, escalation, payoff}',
  'volume {volumeNumber, title, summary, coreConflict, keyClimax, targetWordCount?, chapters?: [{title, summary}]}',
  'task {title, goal}',
  'rules {content, pov?, guidelines?}',
  'skill {name, displayName, description, bodyTemplate}',
].join('; ')

const input = z
  .strictObject({
    action: z.enum(['get', 'upsert', 'remove']),
    draftId: z.string().max(80).nullish().describe('Omit it while only one draft is open.'),
    kind: z.enum(COMPONENT_KINDS).nullish(),
    componentId: z.string().max(80).nullish(),
    component: z.record(z.string(), z.unknown()).nullish(),
  })
  .superRefine(({ action, kind, componentId, component }, context) => {
    // Issues are collected and not thrown, so an upsert without kind and component reports both at
    // once.
    const need = (isGiven: unknown, field: string, message: string) => {
      if (!isGiven) context.addIssue({ code: 'custom', path: [field], message })
    }
    // Only a get without componentId may leave out the kind, since it can list all kinds.
    if (action !== 'get' || componentId) need(kind, 'kind', 'Select the kind of the component.')
    if (action === 'upsert') need(component, 'component', 'Supply one component.')
    // Rules exist once per draft, so their kind is enough to remove them.
    if (action === 'remove' && kind !== 'rules') {
      need(componentId, 'componentId', 'Remove requires an exact returned componentId.')
    }
  })

export const manageTemplateComponents = (scope: ToolScope) =>
  defineTool({
    description: `Edit what novels get from a template draft, one component a call: ${FIELDS}. All but parameters, choices and rules may carry when: the componentId of an omittable choice. Create omits componentId; update and remove use the returned one. get lists them all, or shows one whole. Templates from a report carry no name, invention or sentence of the book.`,
    input,
    prepare(given) {
      if (!isRecord(given) || !isRecord(given.component)) return given
      // A kind inside the component is taken only when a value object stands beside it, because a
      // choice has a kind field of its own, such as omittable. So { kind: 'task', value: { title,
      // goal } } gives the kind 'task' and the component { title, goal }, while a kind given
      // outside the component wins.
      const kind = given.kind ?? (isRecord(given.component.value) ? given.component.kind : undefined)
      return { ...given, ...(kind !== undefined && { kind }), component: unwrapped(given.component) }
    },
    run({ action, draftId, kind, componentId, component }, context) {
      if (action === 'get') {
        const { id, components } = scope.database.read((connection) =>
          requireTemplateDraft(connection, scope, draftId),
        )
        // Rules are shown whole even without an id, as there is only one such component.
        if (kind && (componentId || kind === 'rules')) {
          const selectedComponent = findComponent(components, kind, componentId ?? 'rules')
          if (selectedComponent) return { draftId: id, selectedComponent }
          throw new DocumentError('COMPONENT_UNAVAILABLE', 'Component is unavailable in this draft.')
        }
        // The answer has one entry per kind shown, and a kind without components appears with an
        // empty list.
        const shown = kind ? [kind] : COMPONENT_KINDS
        const lists = shown.map((one) => [
          one,
          listComponents(components, one).map((item) => summaryOf(one, item)),
        ])
        return { draftId: id, components: Object.fromEntries(lists) as object }
      }
      return context.write((connection) => {
        const draft = requireWritableDraft(connection, scope, draftId)
        // For rules without a componentId the id falls back to 'rules', the one that
        // listComponents gives them.
        const change =
          action === 'remove'
            ? {
                id: componentId ?? 'rules',
                components: removeComponent(draft.components, kind!, componentId ?? 'rules'),
              }
            : putComponent(draft.components, kind!, componentId, component!)
        // Only the components are changed here. Title, summary and mechanisms are written back as
        // they were read.
        const revision = saveTemplateDraft(connection, draft, { components: change.components })
        return {
          ok: true,
          status: 'saved',
          draftId: draft.id,
          revision,
          componentKind: kind,
          componentId: change.id,
        }
      })
    },
  })
