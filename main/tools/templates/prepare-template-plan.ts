/*
 * Lets the model inspect or save the plan for a novel made from the template the author referenced
 * last. Both ways first find the application for that template or begin one, and both note which
 * plan the run has now seen. A submission is checked against that note, so a plan that changed
 * meanwhile is not overwritten unread. Faults in the template changes go back to the model
 * together as one refusal.
 */
import { z } from 'zod'
import { asObject } from '../../../shared/assistant/tool-input/index.ts'
import { TemplateError, TemplateFaultsError } from '../../../shared/templates/index.ts'
import { nearestLanguage } from '../../../shared/text/index.ts'
import { DocumentError, mutationIdentity, withDomainOperationReceipt } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { findTemplateWish, requireRun } from '../../assistant/record/index.ts'
import type { Connection } from '../../runtime/index.ts'
import {
  beginApplication,
  findApplication,
  findWishedApplication,
  normalizeTemplateChanges,
  notePlanBasis,
  readPlanBasis,
  saveTemplatePlan,
  type TemplateApplication,
  templateChangesSchema,
  withIds,
} from '../../templates/index.ts'
import { defineTool } from '../catalogue/tool.ts'
import { genreFrom } from '../world/novels/genre.ts'
import { planFieldsIn, planView } from './template-documents.ts'

const inputIn = (language: ToolScope['language']) =>
  z.strictObject({ action: z.literal('inspect').optional(), ...planFieldsIn(language).shape })
type Input = z.infer<ReturnType<typeof inputIn>>

/** A plan that is longer is read on as a document. */
const MAX_SHOWN = 14_000

/** What the assistant and its author settle before a novel is made of a template. Its card asks the author. */
export const prepareTemplatePlan = (scope: ToolScope) =>
  defineTool<Input>({
    description:
      'Prepare a novel from the template that the author named last; no IDs/ref. Send title, genre, parameterValues, choices, and templateChanges.products.summary, the novel overview written for this book; changes for what else differs. Inherit other omitted products; do not rewrite them. For requested chapters send only templateChanges.products.volumesOutlineTemplate (chapters inside volumes). Assets, if requested, go in templateChanges.products.assetTemplates. Do not add unrelated products. action:inspect retrieves missing/stale context. Author confirms in chat.',
    input: inputIn(scope.language),
    async run({ action, ...given }, context) {
      const { call } = context
      const { sessionId, runId } = call
      // Inspecting also needs a write, since it may begin an application and notes the plan as
      // seen. `submit` relies on that note.
      if (action === 'inspect')
        return context.write((connection) => {
          const application = requireApplication(connection, sessionId)
          notePlanBasis(connection, runId, application)
          return { modelView: inspected(application, scope.language) }
        })
      return context.write((connection) => {
        // The same input for the same message is the same plan, also of a run that goes on after a crash.
        const operationId = mutationIdentity(given, requireRun(connection, runId).userMessageId ?? runId)
        const operation = { sessionId, toolName: call.toolName, operationId, request: { operationId } }
        // `action` has been taken out of `given`, so it does not affect the identity. The last
        // callback lets an earlier result stand only while the plan has the same hash and is not
        // cancelled; a plan that is gone fails the comparison too.
        return withDomainOperationReceipt(
          connection,
          operation,
          () => submit(connection, scope, runId, requireApplication(connection, sessionId), given),
          ({ details }) => {
            const plan = findApplication(connection, details.applicationId)?.plan
            return plan?.hash === details.hash && plan.status !== 'cancelled'
          },
        )
      })
    },
  })

function requireApplication(connection: Connection, sessionId: string): TemplateApplication {
  const wish = findTemplateWish(connection, sessionId)
  // A wish without an application, where none can be begun either, means that the template is
  // deleted. Without a wish nothing was referenced, and the refusal says so instead.
  const application =
    wish &&
    (findWishedApplication(connection, sessionId, wish) ?? beginApplication(connection, sessionId, wish))
  if (application) return application
  throw new DocumentError(
    'TEMPLATE_INTENT_REQUIRED',
    wish
      ? 'The author has deleted this template. Ask for another one, referenced with "@".'
      : 'No template was referenced in this conversation. Ask the author to reference one with "@".',
  )
}

function submit(
  connection: Connection,
  scope: ToolScope,
  runId: string,
  application: TemplateApplication,
  { genre, language, title, templateChanges, ...given }: Omit<Input, 'action'>,
) {
  const { id, plan: previous, projectId } = application
  if (projectId !== null)
    throw new DocumentError(
      'READ_ONLY',
      'This plan already created a project. Edit that project instead. For another novel of the template, ask the author to reference it again.',
    )
  const basis = readPlanBasis(connection, runId, id)
  // Both sides are null for a first plan, so that one needs no inspection. A plan left by an
  // earlier run has a hash this run has not noted, and must be inspected first.
  if ((basis?.hash ?? null) !== (previous?.hash ?? null))
    throw new DocumentError(
      'PLAN_CHANGED',
      'The plan changed. Use prepare_template_plan action=inspect, then apply your change to the returned plan.',
    )
  if (!title && !previous) throw new DocumentError('VALIDATION_FAILED', 'Send title and genre.')
  const normalized = asRefusal(() => normalizeTemplateChanges(templateChanges))
  if (given.changes?.length && !templateChanges)
    throw new DocumentError(
      'INVALID_TEMPLATE_PLAN',
      'changes only tell the author what templateChanges does, and change nothing. Send both, or neither.',
    )
  // A new overview alone passes without an explanation. Adding `assetTemplates`, for example,
  // needs at least one entry in `changes`.
  if (adaptsDesign(normalized) && !given.changes?.length)
    throw new DocumentError(
      'INVALID_TEMPLATE_PLAN',
      'Explain the changed mechanisms and dependent design before review.',
    )
  const plan = asRefusal(() => {
    const changes = withIds(normalized, application.source.structure)
    // Title, genre and language fall back to the previous plan, whereas parameter values and
    // choices that are left out go on as empty objects. Explanations add up without repeats: A,
    // followed by A and B, gives A and B.
    return saveTemplatePlan(connection, application, {
      title: title ?? previous!.title,
      genre: genreFrom(genre ?? previous?.genre ?? ''),
      language: language ?? previous?.language ?? nearestLanguage(scope.interfaceLanguage),
      parameterValues: given.parameterValues ?? {},
      choices: given.choices ?? {},
      changes: [...new Set([...(previous?.changes ?? []), ...(given.changes ?? [])])],
      ...(templateChanges && { templateChanges: templateChangesSchema.parse(changes) }),
    })
  })
  // Noting the plan just saved lets the same run submit again without inspecting its own work.
  notePlanBasis(connection, runId, { id, plan })
  const { applicationId, sessionId, revision, hash, status } = plan
  // The receipt check in `run` reads `applicationId` and `hash` back from `details`, so both must
  // stay in there.
  return {
    ok: true,
    status: 'committed',
    kind: 'template-plan',
    title: plan.title,
    changed: revision !== previous?.revision,
    details: { applicationId, sessionId, revision, hash, title: plan.title, status },
    modelView: { saved: true, awaitingAuthorConfirmation: true, title: plan.title },
  }
}

/** Every book has an overview of its own. Whatever else differs from the template its author is told. */
function adaptsDesign(changes: unknown): boolean {
  // Counts keys, not values. `{ products: { summary } }` gives false; a key beside `products`, or
  // a second product, gives true. No changes at all also give false.
  const { products, ...others } = asObject(changes) ?? {}
  const names = Object.keys(asObject(products) ?? {})
  return Object.keys(others).length > 0 || names.some((name) => name !== 'summary')
}

/** What the author could not have confirmed either, all of it at once. */
function asRefusal<T>(run: () => T): T {
  try {
    return run()
  } catch (error) {
    const faults = error instanceof TemplateFaultsError ? error.faults : [error]
    // A single fault of another kind brings the original error back, so a failure of the program
    // is not passed off as bad input.
    if (!faults.every((fault) => fault instanceof TemplateError)) throw error
    // A path such as `['products', 'summary']` becomes the field `products.summary`.
    const issues = faults.map(({ code, message, path }) => ({ field: path.join('.'), code, message }))
    throw new DocumentError('INVALID_TEMPLATE_PLAN', faults.map(({ message }) => message).join('\n'), {
      issues,
    })
  }
}

/** All of it, or what can be decided and where the rest stands. */
function inspected(application: TemplateApplication, language: ToolScope['language']) {
  const view = planView(application, language)
  // The limit is measured in characters of the JSON. Beyond it the plan, the parameters and the
  // choices are still given in full, but sections and other lists shrink to ids and names.
  if (JSON.stringify(view).length <= MAX_SHOWN) return view
  const { sections, structure } = application.source
  const namesIn = (list: readonly object[] = []) =>
    list.map((item) => {
      const { id, title, name, label } = item as Record<string, unknown>
      return { id, name: title ?? name ?? label }
    })
  return {
    plan: view.plan,
    templateParameters: structure?.templateParameters,
    choices: structure?.choices,
    index: {
      sections: namesIn(sections),
      ...Object.fromEntries(
        Object.entries({ ...structure, ...structure?.assetTemplates }).flatMap(([field, list]) =>
          Array.isArray(list) && field !== 'templateParameters' && field !== 'choices' && field !== 'useCases'
            ? [[field, namesIn(list as object[])]]
            : [],
        ),
      ),
    },
    readOn: { kind: 'template-plan', name: view.plan?.title ?? application.template.title },
  }
}
