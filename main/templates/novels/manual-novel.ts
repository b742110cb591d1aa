/*
 * Makes a novel straight from the values its author filled in, within one transaction. The intent
 * id doubles as the id of the application, and it is looked up before the template is, so a
 * repeated request gets its novel even if the template has changed or gone since. Otherwise the
 * template is fitted, the application inserted, the novel written and the application completed
 * with both.
 */
import { IPC_ERROR_TOKENS } from '../../../shared/requests/index.ts'
import type { CreateTemplateNovelInput, TemplatePlanContent } from '../../../shared/templates/index.ts'
import { AppIpcError, refusal } from '../../ipc/index.ts'
import { type Connection, type Env, runInTransaction, systemEnv } from '../../runtime/index.ts'
import { labelsOf } from '../applications/labels.ts'
import { completeApplication, findApplication, insertApplication } from '../applications/rows.ts'
import { getTemplate } from '../store/templates.ts'
import { createNovelFromPlan } from './create-novel.ts'
import { requireCreatedNovel } from './created-novel.ts'
import { fitTemplate, unlessUnfit } from './fit.ts'

/** Makes a novel of a template as its author has filled it in, without the assistant. Asked again, it is the same novel. */
export function createManualTemplateNovel(
  connection: Connection,
  input: CreateTemplateNovelInput,
  env: Env = systemEnv,
): { projectId: string } {
  return runInTransaction(connection, () => {
    const { intentId: id, templateId, title, genre, language, parameterValues, choices } = input
    const known = findApplication(connection, id)
    if (known) return { projectId: requireCreatedNovel(connection, known.projectId) }
    const template = getTemplate(connection, templateId)
    if (!template) throw refusal('gone', 'The template is unavailable.')
    if (template.contentHash !== input.expectedContentHash)
      throw new AppIpcError('CONFLICT', IPC_ERROR_TOKENS.conflict)
    // The fit comes first in the literal: it throws where there is no structure, and `labelsOf`
    // relies on that.
    const plan: TemplatePlanContent = {
      ...unlessUnfit(() => fitTemplate(connection, template, parameterValues, choices)),
      title,
      genre,
      language,
      parameterValues,
      choices,
      ...labelsOf(template.structure!),
      changes: [],
    }
    // A session of its own, so that taking back messages in a conversation doesn't touch it.
    const application = { id, sessionId: `manual:${id}`, messageId: id, template }
    insertApplication(connection, application, env)
    const projectId = createNovelFromPlan(connection, id, plan, env)
    completeApplication(connection, id, { projectId, plan })
    return { projectId }
  })
}
