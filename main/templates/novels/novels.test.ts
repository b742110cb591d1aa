/*
 * Runs `createManualTemplateNovel` against a real, empty account database and reads the outcome
 * back through the novel, story and skill modules. `template` stores a design and `input` builds a
 * request that fits it; a test then changes the one part it is about. Where a state is hard to
 * reach through the modules, such as a deleted novel or a step that fails, it is set up in SQL.
 */
import { beforeEach, expect, test } from 'vitest'
import type { CreateTemplateNovelInput, TemplateContent } from '../../../shared/templates/index.ts'
import {
  getProject,
  getProjectInstructions,
  listChapters,
  listOutlineNodes,
  listWritingTasks,
} from '../../novel/index.ts'
import { type Connection, createEmptyAccountDatabase } from '../../runtime/index.ts'
import { createAgentSkill, listAgentSkills, listSkillBindings } from '../../skills/index.ts'
import { listAssets, listPlotlines } from '../../story/index.ts'
import { createTemplate, saveTemplate } from '../store/templates.ts'
import { createManualTemplateNovel } from './manual-novel.ts'

let db: Connection
// A new database for each test, so that counts of novels start at zero.
beforeEach(() => {
  db = createEmptyAccountDatabase()
})

/**
 * 169 characters, well over the 100 that a relation type may have.
 */
const LONG = 'owes more than she will ever say, '.repeat(5).trim()

/** A hero, perhaps somebody to love, and two volumes. */
const CRAFT: TemplateContent = {
  title: 'A craft that nobody wants',
  sections: [],
  structure: {
    scaffoldVersion: 2,
    summary: '{{hero}} learns to mend {{thing}}s.',
    useCases: [],
    templateParameters: [
      { key: 'hero', label: 'Hero', description: '', defaultValue: '' },
      { key: 'thing', label: 'Thing', description: '', defaultValue: 'umbrella' },
    ],
    choices: [
      {
        id: 'romance',
        kind: 'omittable',
        label: 'Romance',
        purpose: 'p',
        question: 'q',
        targetIds: [],
        dependsOn: [],
      },
    ],
    rulesTemplate: { content: 'Short sentences.', pov: '{{hero}}', guidelines: ['No weather.'] },
    tasksTemplate: [{ id: 't', title: 'Find the last {{thing}}', goal: 'Who has it?' }],
    volumesOutlineTemplate: [
      {
        id: 'v1',
        volumeNumber: 1,
        title: 'In',
        summary: 'She begins.',
        coreConflict: 'Nobody helps.',
        targetWordCount: 60_000,
        chapters: [
          { title: 'The first day', summary: 'Rain.', targetWordCount: 3000 },
          { title: 'The second' },
        ],
      },
      { id: 'v2', volumeNumber: 2, title: 'Out', targetWordCount: 40_000, chapters: [{ title: 'The last' }] },
    ],
    plotlinesTemplate: [
      { id: 'p1', name: 'What is missing', intentSummary: 'One of each.', payoff: 'At sea.' },
      { id: 'p2', name: ' ' },
      { id: 'p3', name: 'Love', when: 'romance' },
    ],
    assetTemplates: {
      characters: [
        { id: 'hero', type: 'character', name: '{{hero}}', importance: 5, taboos: 'Never lies.' },
        { id: 'master', type: 'character', name: 'Ash', role: 'master' },
        { id: 'lover', type: 'character', name: 'Fen', when: 'romance' },
      ],
      events: [{ id: 'flood', type: 'event', name: 'The flood', occurredAtText: 'ten years ago' }],
    },
    relationshipsTemplate: [
      { id: 'r1', from: 'hero', to: 'master', label: 'learns from' },
      { id: 'r2', from: 'hero', to: 'master', label: LONG },
      { id: 'r3', when: 'romance', from: 'hero', to: 'lover', label: 'loves' },
    ],
    skillsTemplate: [
      {
        id: 's',
        name: '补伞的写法',
        description: 'How mending\nis told.',
        bodyTemplate: 'Tell of {{thing}}s.',
        category: 'style',
      },
    ],
  },
}

/**
 * A fresh intent each time, so that two calls in one test store two templates.
 */
const template = (content = CRAFT) => createTemplate(db, { ...content, intentId: crypto.randomUUID() })
/**
 * Stores a template of its own on each call, even when `part` names another one. `thing` is left
 * out on purpose, so its default 'umbrella' is used, and romance is declined.
 */
const input = (part: Partial<CreateTemplateNovelInput> = {}): CreateTemplateNovelInput => {
  const { id: templateId, contentHash: expectedContentHash } = template()
  return {
    intentId: crypto.randomUUID(),
    templateId,
    expectedContentHash,
    title: 'Ribs',
    genre: '悬疑惊悚',
    language: 'ja-JP',
    parameterValues: { hero: 'Wren' },
    choices: { romance: false },
    ...part,
  }
}
/**
 * Counts deleted novels too, as it doesn't look at `deleted_at`.
 */
const countNovels = () => db.prepare('SELECT count(*) FROM projects').pluck().get()

test('a novel has all that its author was shown, in its own language', () => {
  const { projectId } = createManualTemplateNovel(db, input())
  // The description shows both sources of a value: 'Wren' was filled in, 'umbrella' is the
  // default. The length is the sum of the volumes, 60,000 + 40,000.
  expect(getProject(db, projectId)).toMatchObject({
    title: 'Ribs',
    genre: '悬疑惊悚',
    language: 'ja-JP',
    description: 'Wren learns to mend umbrellas.',
    estimatedWordCount: 100_000,
  })
  // The point of view has its heading in the language of the novel, not in that of the template.
  expect(getProjectInstructions(db, projectId)?.content).toBe('Short sentences.\n\n視点：Wren\n\nNo weather.')
  expect(listWritingTasks(db, projectId)).toMatchObject([{ title: 'Find the last umbrella' }])
  const [first, second] = listOutlineNodes(db, projectId)
  expect(first).toMatchObject({
    title: 'In',
    summary: 'She begins.\nNobody helps.',
    estimatedWordCount: 60_000,
  })
  // The numbers run on through the second volume. Creating the chapters volume by volume would put
  // this at risk.
  expect(
    listChapters(db, projectId).map(({ title, volumeId, orderIndex }) => [title, volumeId, orderIndex]),
  ).toEqual([
    ['The first day', first!.id, 1],
    ['The second', first!.id, 2],
    ['The last', second!.id, 3],
  ])
  // Love went with the declined romance, which leaves two: the first gets priority 2, and the
  // blank one is passed over.
  expect(listPlotlines(db, projectId)).toMatchObject([
    { name: 'What is missing', priority: 2, intentSummary: 'One of each.\nAt sea.' },
  ])
  const assets = listAssets(db, { projectId })
  // Compared as a set, since the order of assets is not the point. Ash and the flood state no
  // importance and get 3; Ash's role has become a tag; Fen belongs to the romance and is missing.
  expect(
    new Set(assets.map(({ name, importance, tags }) => [name, importance, tags.join()].join(' '))),
  ).toEqual(new Set(['Ash 3 master', 'The flood 3 ', 'Wren 5 ']))
  const relations = db
    .prepare('SELECT relation_type AS type, description FROM asset_relation_current WHERE project_id = ?')
    .all(projectId)
  // Both join the same two assets in the same direction, so the second must not replace the first.
  // The third went with the romance.
  expect(relations).toHaveLength(2)
  expect(relations).toContainEqual({ type: 'learns from', description: null })
  expect(relations).toContainEqual({ type: LONG.slice(0, 100), description: LONG })
  // Whoever writes another novel hears nothing of its way of writing.
  const [binding, ...others] = listSkillBindings(db, projectId)
  expect(others).toEqual([])
  // Bound to this novel, yet not enabled in general. The category 'style' is what marks it as
  // containing the author's prose.
  expect(listAgentSkills(db).find(({ id }) => id === binding?.resolvedSkillId)).toMatchObject({
    category: 'style',
    enabled: false,
    containsUserProse: true,
  })
})

test('sent twice it is one novel, and a deleted one is not made again unasked', () => {
  const request = input()
  const { projectId } = createManualTemplateNovel(db, request)
  // The intent decides, not the content: another title under the same intent still answers the
  // first novel.
  expect(createManualTemplateNovel(db, { ...request, title: 'Other' })).toEqual({ projectId })
  expect(countNovels()).toBe(1)
  // The row stays, only marked as deleted. The application still points to it, so the request is
  // refused instead of making a second novel.
  db.prepare('UPDATE projects SET deleted_at = 1').run()
  expect(() => createManualTemplateNovel(db, request)).toThrow(
    expect.objectContaining({ details: { reason: 'novel_gone' } }),
  )
})

test('a novel that cannot be whole is not there at all', () => {
  // The last step of all fails.
  db.exec(
    `CREATE TRIGGER stop BEFORE INSERT ON project_skill_bindings BEGIN SELECT RAISE(ABORT, 'stop'); END`,
  )
  // The bindings of skills are written last, so by the time the trigger fires, the project, its
  // outline and its world are already there to be taken back. It needs a template with a skill, as
  // `CRAFT` is.
  expect(() => createManualTemplateNovel(db, input())).toThrow('stop')
  expect(countNovels()).toBe(0)
  // The application has to go as well. If it stayed, asking again with the same intent would find
  // it without a novel and be refused for good.
  expect(db.prepare('SELECT count(*) FROM template_applications').pluck().get()).toBe(0)
})

// Without a value the hero falls back to an empty default, which counts as missing. 'ash' meets
// the master 'Ash': names that differ only in case are the same name.
test.each([
  ['a hero without a name', { parameterValues: {} }, { fault: 'valueMissing', name: 'hero' }],
  ['two people of one name', { parameterValues: { hero: 'ash' } }, { fault: 'assetRepeated', name: 'Ash' }],
])('%s is refused by the rule', (_what, part, details) => {
  expect(() => createManualTemplateNovel(db, input(part))).toThrow(
    expect.objectContaining({ details: { reason: 'template_unfit', ...details } }),
  )
})

/**
 * Takes the id and hash of its own template, since the one that `input` stores has the skills of
 * `CRAFT`.
 */
const withSkills = (skillsTemplate: NonNullable<TemplateContent['structure']>['skillsTemplate']) => {
  const { id: templateId, contentHash } = template({
    ...CRAFT,
    structure: { ...CRAFT.structure!, skillsTemplate },
  })
  return input({ templateId, expectedContentHash: contentHash })
}

test('each skill of a template has a name of its own', () => {
  // An account may come with skills, so the test counts what was added to them.
  const before = listAgentSkills(db).length
  createManualTemplateNovel(
    db,
    withSkills(
      ['补伞', '造船'].map((name) => ({
        id: name === '补伞' ? 'a' : 'b',
        name,
        description: name,
        bodyTemplate: name,
      })),
    ),
  )
  // Neither name has a Latin letter or digit, so both begin with 'skill' and share the maker's id.
  // Only the numbers -1 and -2 at the end keep them apart.
  const names = listAgentSkills(db).map(({ name }) => name)
  expect(names).toHaveLength(before + 2)
  expect(new Set(names).size).toBe(names.length)
})

test('a skill for which there is no room is not said to be missing', () => {
  const add = (name: string, enabled: boolean) =>
    createAgentSkill(db, { name, description: name, bodyMarkdown: name, targetAgents: ['writing'], enabled })
  const { id: skillId } = add('mending', false)
  const { id } = add('endless', true)
  // Written past `createAgentSkill`, to give an enabled skill a description so long that it uses
  // up the room. 'mending' exists and is merely off, so the fault has to speak of length and not
  // of a missing skill.
  db.prepare('UPDATE agent_skills SET description = ? WHERE id = ?').run('x'.repeat(9000), id)
  expect(() => createManualTemplateNovel(db, withSkills([{ id: 's', skillId, name: 'mending' }]))).toThrow(
    expect.objectContaining({ details: expect.objectContaining({ fault: 'skillsTooLong' }) }),
  )
})

test('nothing is made of a template that its author has not seen', () => {
  const request = input()
  const { templateId: id, expectedContentHash } = request
  // Saving gives the template a new hash, while `request` still carries the one from before.
  saveTemplate(db, { ...CRAFT, title: 'Changed', id, expectedContentHash })
  expect(() => createManualTemplateNovel(db, request)).toThrow(expect.objectContaining({ code: 'CONFLICT' }))
})
