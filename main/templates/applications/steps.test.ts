/*
 * Tests that commitTemplateApplicationStep runs its work once for each novel and key, and when it
 * refuses or repeats it. The tests go the real way through a fresh database: create a template,
 * begin an application, save a plan, then confirm or cancel it. A mocked execute stands for the
 * work and numbers its results, so a repeated number shows a remembered result and a higher one a
 * new run.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { TemplatePlan } from '../../../shared/templates/index.ts'
import { type Connection, createEmptyAccountDatabase } from '../../runtime/index.ts'
import { insertRows } from '../../runtime/migrations/database-at.ts'
import { createTemplate } from '../store/templates.ts'
import { beginApplication, decideTemplatePlan, saveTemplatePlan } from './plans.ts'
import { findApplication, type TemplateApplication } from './rows.ts'
import { commitTemplateApplicationStep } from './steps.ts'
import { notePlanBasis, rewindTemplateApplications } from './turns.ts'

const sessionId = 'talk'
let db: Connection
let made = 0
const execute = vi.fn(() => ({ id: `chapter ${++made}` }))
beforeEach(() => {
  // Each test starts with an empty database and numbering from 1; mockClear forgets the calls but
  // keeps the implementation.
  db = createEmptyAccountDatabase()
  made = 0
  execute.mockClear()
})

/**
 * Leaves a plan that awaits its decision. The fresh id serves both as the template's intent and as
 * the message that asks for the novel.
 */
function plan() {
  const intentId = crypto.randomUUID()
  const structure = { summary: 'Boats.', useCases: [], rulesTemplate: { content: 'Short sentences.' } }
  const { id: templateId } = createTemplate(db, { title: 'Harbour', sections: [], structure, intentId })
  return save(beginApplication(db, sessionId, { templateId, messageId: intentId, isCommand: true })!, 'Ribs')
}
const save = (application: TemplateApplication, title: string) =>
  saveTemplatePlan(db, application, {
    title,
    genre: '悬疑惊悚',
    language: 'en-US',
    parameterValues: {},
    choices: {},
    changes: [],
  })
/**
 * The plan itself carries the application, revision and hash that a decision must match. After a
 * cancel the result is null in spite of the assertion, and the test that cancels ignores it.
 */
const decide = (one: TemplatePlan, decision: 'confirm' | 'cancel') =>
  decideTemplatePlan(db, { ...one, decision }).projectId!
const step = (projectId: string, input: object = { title: 'One', at: 1 }, key = 'first') =>
  commitTemplateApplicationStep(db, { sessionId }, projectId, key, input, execute)

test('a step is done once for its novel and key, and never again with other content', () => {
  const novel = decide(plan(), 'confirm')
  expect(step(novel)).toEqual({ id: 'chapter 1' })
  // Neither the order of the keys nor an undefined field makes the content different.
  expect(step(novel, { at: 1, title: 'One', summary: undefined })).toEqual({ id: 'chapter 1' })
  expect(() => step(novel, { title: 'Two', at: 1 })).toThrow('already committed with different content')
  expect(execute).toHaveBeenCalledTimes(1)
  // The same input under another key is another step.
  expect(step(novel, undefined, 'second')).toEqual({ id: 'chapter 2' })
})

test('a step that fails can be done again', () => {
  const novel = decide(plan(), 'confirm')
  // Throws before the counter rises, so the retry below yields chapter 1; the failure was not kept
  // under the key.
  execute.mockImplementationOnce(() => {
    throw new Error('The disk is full.')
  })
  expect(() => step(novel)).toThrow('The disk is full.')
  expect(step(novel)).toEqual({ id: 'chapter 1' })
})

test('once messages were taken back, the next novel of the plan gets its own steps', () => {
  const run = { turn_sequence: 1, status: 'completed', provider_id: 'p', model_id: 'm' }
  insertRows(db, {
    ai_assistant_sessions: [{ id: sessionId, scope_type: 'global', title: 'Talk' }],
    ai_assistant_runs: [{ ...run, id: 'run', session_id: sessionId }],
  })
  const first = plan()
  const { applicationId: id } = first
  notePlanBasis(db, 'run', { id, plan: first })
  // The other title gives another hash and so a second revision, and this one is confirmed.
  const novel = decide(save(findApplication(db, id)!, 'Ribs of a boat'), 'confirm')
  step(novel)
  expect(rewindTemplateApplications(db, sessionId)).toEqual([novel])
  // Same application, key and input as before the rewind, yet the work runs again because the plan
  // now has another novel.
  expect(step(decide(findApplication(db, id)!.plan!, 'confirm'))).toEqual({ id: 'chapter 2' })
})

test('no step reaches another novel, nor any while the plan awaits its author', () => {
  const open = plan()
  // While the plan is open it has no novel yet, so there is no project id that could match.
  expect(() => step('another')).toThrow('bound to a different project')
  decide(open, 'confirm')
  expect(() => step('another')).toThrow('bound to a different project')
  expect(execute).not.toHaveBeenCalled()
})

test('without a template, or once its plan was refused, steps are done as often as they are asked for', () => {
  // No application exists at this point, and after the cancel none is active; the same key and
  // input run three times in all.
  step('any')
  decide(plan(), 'cancel')
  step('any')
  expect(step('any')).toEqual({ id: 'chapter 3' })
})
