/*
 * Creates novels in an empty account database and checks what is left there afterwards: the
 * project, its style skill and the binding between them. The first test follows the ways that
 * succeed; the others cover refusals, an exception late in the transaction, and the limits on
 * skills. Some refusals are checked twice, as a reason and as the text that a model reads.
 */
import { beforeEach, expect, test } from 'vitest'
import type { SkillDraft } from '../../../../../shared/skills/index.ts'
import { listProjects } from '../../../../novel/index.ts'
import { type Connection, createEmptyAccountDatabase } from '../../../../runtime/index.ts'
import {
  createAgentSkill,
  getAgentSkillById,
  listAgentSkills,
  listBoundSkillRowIds,
} from '../../../../skills/index.ts'
import { checkProjectCreationStyle, createProjectWithOptionalStyle } from './novel-with-style.ts'
import { describeCreateProjectStyleRefusal } from './style-refusals.ts'

let db: Connection
// The tests count projects and skills, so leftovers of an earlier test would break them.
beforeEach(() => {
  db = createEmptyAccountDatabase()
})

const TERSE = { name: 'terse-tides', description: 'Short sentences.', bodyMarkdown: 'Few commas.' }
/**
 * Off by default, so that such a skill fills a place in the catalog without using up the budget of
 * enabled ones.
 */
const skill = (more: Partial<SkillDraft>) =>
  createAgentSkill(db, { ...TERSE, name: 'salt', enabled: false, targetAgents: ['writing'], ...more }).id

test('a novel begins with a way of writing of its own, with one that is there, or without any', () => {
  // Enabled and for another agent on purpose: the stored skill must come out with neither.
  const asked = { ...TERSE, enabled: true, targetAgents: ['general'] }
  // A preset id of one space is empty once trimmed, so it does not conflict with newStyleSkill.
  const own = createProjectWithOptionalStyle(db, {
    title: 'Tides',
    stylePresetSkillId: ' ',
    newStyleSkill: asked,
  })
  if (!own.ok) throw new Error(own.reason)
  const { createdStyleSkillId, project } = own
  expect(listBoundSkillRowIds(db, project.id)).toEqual([createdStyleSkillId])
  expect(getAgentSkillById(db, createdStyleSkillId!)).toMatchObject({
    enabled: false,
    targetAgents: ['writing'],
    category: 'style',
    containsUserProse: true,
  })
  // The spaces around the id must be trimmed away before the lookup and in the result.
  const again = { title: 'Ebb', stylePresetSkillId: ` ${createdStyleSkillId} ` }
  expect(createProjectWithOptionalStyle(db, again)).toMatchObject({
    stylePresetSkillId: createdStyleSkillId,
    createdStyleSkillId: null,
    bindingId: expect.any(String) as string,
  })
  expect(createProjectWithOptionalStyle(db, { title: 'Flood' })).toMatchObject({ ok: true, bindingId: null })
})

test('a way of writing that can not be had leaves no novel behind, and the model learns what it can do', () => {
  const style = skill({ category: 'style' })
  const other = skill({ name: 'letters' })
  const refusals = [
    { stylePresetSkillId: style, newStyleSkill: TERSE },
    { newStyleSkill: { ...TERSE, name: 'letters' } },
    { stylePresetSkillId: 'gone' },
    { stylePresetSkillId: other },
  ].map((decision) => {
    const refusal = createProjectWithOptionalStyle(db, { title: 'Tides', ...decision })
    if (refusal.ok) throw new Error('It was made.')
    return [refusal.reason, describeCreateProjectStyleRefusal(db, refusal)]
  })
  expect(refusals).toEqual([
    ['style_channel_conflict', expect.stringContaining('exactly one')],
    ['new_style_name_taken', expect.stringContaining('"letters" is already taken')],
    ['style_not_found', expect.stringContaining(`Available preset ids: "${style}".`)],
    ['style_not_a_preset', expect.stringContaining(`"${other}" is not a 文风预设`)],
  ])
  expect(listProjects(db)).toEqual([])
})

test('what fails after the novel was made takes the novel back', () => {
  // The check before creation looks at capacity, taken names and budget, and "compact" passes all
  // three here. The throw therefore comes once the project is written, and only a rollback can
  // empty both lists.
  const reserved = { ...TERSE, name: 'compact' }
  expect(() => createProjectWithOptionalStyle(db, { title: 'Tides', newStyleSkill: reserved })).toThrow()
  expect([listProjects(db), listAgentSkills(db)]).toEqual([[], []])
})

test('skills that are on leave no room for another, nor does a full shelf', () => {
  const style = skill({ category: 'style', description: 'x'.repeat(400) })
  // Nineteen descriptions of 400 characters take 7600 of the 8000. A twentieth would fit only if
  // its name cost nothing.
  for (let index = 0; index < 19; index++)
    skill({ name: `long-${index}`, description: 'x'.repeat(400), enabled: true })
  const long = { ...TERSE, description: 'x'.repeat(400) }
  const preset = checkProjectCreationStyle(db, { stylePresetSkillId: style })
  const full = { blockedBy: 'l1', budgetChars: 8000 }
  expect(preset).toMatchObject({ reason: 'style_budget_blocked', skillId: style, ...full })
  expect(checkProjectCreationStyle(db, { newStyleSkill: long })).toMatchObject({
    reason: 'new_style_budget_blocked',
    ...full,
  })
  // The condition counts skills, not rounds: 20 exist already, so this adds 100. The same draft
  // now gets another reason, because capacity is checked before budget.
  for (let index = 0; listAgentSkills(db).length < 120; index++) skill({ name: `quiet-${index}` })
  expect(checkProjectCreationStyle(db, { newStyleSkill: long })).toMatchObject({
    reason: 'new_style_catalog_full',
    count: 120,
  })
})
