/*
 * Binds the template requests of the app to the functions that answer them. Each request is paired
 * with a schema, and the strict objects among them refuse keys that they don't name. Requests
 * about the author's own templates, novels and plans reach the database through `read` or `write`,
 * while those about official templates are handed the database itself. The work is done in the
 * store, plan and novel modules, so what stands here are the limits on input and the choice of
 * access.
 */
import { z } from 'zod'
import { PROJECT_GENRES, PROJECT_LANGUAGES } from '../../shared/novel/index.ts'
import {
  templateCreateSchema,
  templateSaveSchema,
  templateSkillSchema,
} from '../../shared/templates/index.ts'
import { answer } from '../ipc/index.ts'
import { accessTo, type DatabaseAccessor } from '../runtime/index.ts'
import { decideTemplatePlan, readTemplatePlan } from './applications/plans.ts'
import { listSkillFaults } from './novels/fit.ts'
import { createManualTemplateNovel } from './novels/manual-novel.ts'
import { copyOfficialTemplate, getOfficialTemplate, listOfficialTemplates } from './official.ts'
import { listTemplates } from './store/list-templates.ts'
import { copyTemplate, createTemplate, deleteTemplate, getTemplate, saveTemplate } from './store/templates.ts'

const id = z.uuid()
const idInput = z.strictObject({ id })
/**
 * Trimmed before it is measured: a title of spaces alone is refused, and '  Ribs ' arrives as
 * 'Ribs'.
 */
const title = z.string().trim().min(1).max(300)
/**
 * Unlike a title it may be blank: '   ' passes as '', so a listing has to cope with both '' and
 * undefined.
 */
const query = z.string().trim().max(300).optional()
const locale = z.enum(['zh-CN', 'en-US'])
const officialId = z.string().min(1).max(200)

const listInput = z.strictObject({
  cursor: id.optional(),
  limit: z.int().min(1).max(100).optional(),
  query,
})

/**
 * `intentId` becomes the id of the application, which is how a repeated request finds its novel
 * again. `expectedContentHash` is compared with the stored template, so that a novel is made of
 * the content its author saw.
 */
const novelInput = z.strictObject({
  intentId: id,
  templateId: id,
  expectedContentHash: z.string().max(64),
  title,
  genre: z.enum(PROJECT_GENRES),
  language: z.enum(PROJECT_LANGUAGES),
  parameterValues: z.record(z.string(), z.string().max(2000)),
  choices: z.record(z.string(), z.boolean()),
})

/**
 * The session id is not held to a uuid: applications made without the assistant have one like
 * `manual:<id>`.
 */
const decisionInput = z.strictObject({
  applicationId: id,
  sessionId: z.string().min(1).max(200),
  revision: z.int(),
  hash: z.string().max(64),
  decision: z.enum(['confirm', 'cancel']),
})

/**
 * `pick` and `extend` keep the strictness of the decision: a `revision` sent along with this one
 * is refused.
 */
const planInput = decisionInput
  .pick({ applicationId: true, sessionId: true })
  .extend({ hash: z.string().max(64).optional() })

export function registerTemplateHandlers(getDatabase: DatabaseAccessor): void {
  const { read, write } = accessTo(getDatabase)
  answer('templateList', listInput, (input) => read((db) => listTemplates(db, input)))
  answer('templateGet', idInput, (input) => read((db) => getTemplate(db, input.id)))
  answer('templateCreate', templateCreateSchema, (input) => write((db) => createTemplate(db, input)))
  answer('templateSave', templateSaveSchema, (input) => write((db) => saveTemplate(db, input)))
  answer('templateCopy', z.strictObject({ id, intentId: id, title }), (input) =>
    write((db) => copyTemplate(db, input)),
  )
  answer('templateDelete', idInput, (input) => write((db) => deleteTemplate(db, input.id)))

  // Only reads. Each fault is cut down to its code and values, so no error objects go into the
  // answer.
  answer(
    'templateSkillsCheck',
    z.strictObject({ skills: z.array(templateSkillSchema).max(5) }),
    ({ skills }) => read((db) => listSkillFaults(db, skills).map(({ code, values }) => ({ code, values }))),
  )
  answer('templateCreateNovel', novelInput, (input) => write((db) => createManualTemplateNovel(db, input)))
  answer('templatePlanGet', planInput, (input) => read((db) => readTemplatePlan(db, input)))
  answer('templatePlanDecide', decisionInput, (input) => write((db) => decideTemplatePlan(db, input)))

  answer(
    'officialTemplateList',
    z.strictObject({ locale, cursor: z.string().max(1000).optional(), query }),
    (input) => listOfficialTemplates(getDatabase(), input),
  )
  answer('officialTemplateGet', z.strictObject({ id: officialId }), (input) =>
    getOfficialTemplate(getDatabase(), input.id),
  )
  answer('officialTemplateCopy', z.strictObject({ id: officialId, intentId: id }), (input) =>
    copyOfficialTemplate(getDatabase(), input),
  )
}
