/*
 * Stores one left-behind draft per test in a real conversation's database and checks how it is
 * told back, to the author as a change and to the model as text. Before each test a fresh
 * conversation gets a project with one character, one chapter, one skill and one template, whose
 * ids land in a shared record. A test then inserts its draft under the fixed id 'd' and asks for
 * it through the handler or the reading tool. The "before" values expected further down are the
 * texts given to these things here, so the two must be changed together.
 */
import { randomUUID } from 'node:crypto'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { WorldChange } from '../../../../shared/assistant/index.ts'
import { createChapter, createProject } from '../../../novel/index.ts'
import { insertRows } from '../../../runtime/migrations/database-at.ts'
import { createAgentSkill } from '../../../skills/index.ts'
import { createAsset } from '../../../story/index.ts'
import { createTemplate } from '../../../templates/index.ts'
import { toolsSubsystem } from '../../index.ts'
import { ScriptedConversation } from '../../scripted-conversation.ts'

/**
 * Both are set anew before each test, so nothing may read them while the module loads.
 */
let talk: ScriptedConversation
let ids: Record<'project' | 'mei' | 'chapter' | 'skill' | 'template', string>
beforeEach(async () => {
  talk = await ScriptedConversation.start(async (database) => {
    const projectId = await database.writeTransaction((db) => {
      const project = createProject(db, { title: 'Tides' }).id
      // No supplementary settings are given, which is why the character case expects an empty
      // "before" for its notes.
      const asset = { projectId: project, type: 'character', name: 'Mei', coreSetting: 'Rows.' }
      const mei = createAsset(db, asset as never).id
      // 'It rains.' is what the outline case and the reading test expect to find as the text that
      // a draft would replace.
      const chapter = createChapter(db, { projectId: project, title: 'Rain', outlineSummary: 'It rains.' }).id
      const skill = createAgentSkill(db, {
        name: 'letters',
        description: 'For letters.',
        bodyMarkdown: 'Short.',
        targetAgents: ['writing'],
      }).id
      const kinds = { kind: 'method', category: 'conflict' } as const
      const section = (id: string, title: string, content: string) => ({ id, title, content, ...kinds })
      // Two sections, because the template case sends a draft that holds only 'cost': 'Tide' must
      // then be told as emptied, from 'It turns.' to ''.
      const template = createTemplate(db, {
        intentId: randomUUID(),
        title: 'Harbour',
        sections: [section('cost', 'Cost', 'It grows.'), section('tide', 'Tide', 'It turns.')],
        structure: { summary: 'A port.', useCases: [], rulesTemplate: { content: 'Short sentences.' } },
      }).id
      // Kept before the callback returns, since the tests build paths and YAML from these ids.
      ids = { project, mei, chapter, skill, template }
      return project
    })
    return { scopeType: 'project', projectId }
  })
  // The database is handed over as a function that looks up the conversation when it is called, so
  // a handler works on the one that is current at that moment.
  toolsSubsystem.registerAiAssistantHandlers!(() => talk.database)
})
afterEach(() => talk.end())

/**
 * Fills the columns that the tests don't care about. The given draft is spread last and so can
 * override them, as the cases do with the operation. No status is set here, while the query for
 * left drafts takes only rows that are 'editing': the tests rest on a new row having that status.
 */
const store = (draft: object) =>
  talk.database.writeTransaction((db) =>
    insertRows(db, {
      agent_document_drafts: [
        {
          id: 'd',
          session_id: talk.sessionId,
          project_id: ids.project,
          operation: 'update',
          format_version: 1,
          revision: 'r',
          generation: 1,
          ...draft,
        },
      ],
    }),
  )
const described = () => talk.ask('aiAssistantDescribeLeftDraft', { sessionId: talk.sessionId, draftId: 'd' })

/**
 * Each draft is a function because the ids don't exist yet when this table is built. An omitted
 * operation means 'update'. The expected value is null where nothing can be told: the last two
 * cases hold a YAML string that is never closed and a plan without chapters. In the package case
 * the aliases a and b must come out as names, so that the bond reads 'Hobb → Quay'.
 */
const CASES: [
  kind: string,
  draft: () => [path: string, content: string, operation?: string],
  WorldChange | null,
][] = [
  [
    'asset-character',
    () => [`assets/${ids.mei}/asset.yaml`, 'supplementarySettings: Cold hands.\ntaboos: null'],
    {
      action: 'update',
      things: [
        {
          kind: 'character',
          name: 'Mei',
          fields: [
            { field: 'notes', before: '', after: 'Cold hands.' },
            { field: 'detail', before: '', after: '' },
          ],
        },
      ],
    },
  ],
  [
    'asset-package',
    () => [
      'asset-packages/x/assets.yaml',
      'assets:\n  - {alias: a, type: character, name: Hobb}\n  - {alias: b, type: location, name: Quay}\nrelations:\n  - {sourceRef: a, targetRef: b, label: lives at}',
      'create',
    ],
    {
      action: 'create',
      things: [
        { kind: 'character', name: 'Hobb', fields: [] },
        { kind: 'location', name: 'Quay', fields: [] },
        { kind: 'relationship', name: 'Hobb → Quay', fields: [{ field: 'relation', after: 'lives at' }] },
      ],
    },
  ],
  [
    'chapter-outline',
    () => [`chapters/${ids.chapter}/outline.yaml`, 'outlineSummary: null'],
    {
      action: 'update',
      things: [
        { kind: 'chapter', name: 'Rain', fields: [{ field: 'outline', before: 'It rains.', after: '' }] },
      ],
    },
  ],
  [
    'chapter-deletion',
    () => [`chapters/${ids.chapter}/outline.yaml`, 'cascade: false', 'delete'],
    { action: 'delete', things: [{ kind: 'chapter', name: 'Rain', fields: [] }], notes: [] },
  ],
  [
    'skill',
    () => [`../../skills/${ids.skill}/SKILL.md`, '---\ndescription: For letters.\n---\nLong.'],
    {
      action: 'update',
      things: [
        {
          kind: 'skill',
          name: 'letters',
          fields: [
            { field: 'description', before: 'For letters.', after: 'For letters.' },
            { field: 'body', before: 'Short.', after: 'Long.' },
          ],
        },
      ],
    },
  ],
  [
    'template',
    () => [
      `../../templates/${ids.template}/template.yaml`,
      `title: Harbour
sections:
  - {id: cost, kind: method, category: conflict, title: Cost, content: It grows.}
structure:
  summary: A port, and its price.
  useCases: []
  rulesTemplate: {content: Short sentences.}
  assetTemplates: {characters: [{id: pilot, type: character, name: Pilot, taboos: Never lies.}]}`,
    ],
    {
      action: 'update',
      things: [
        {
          kind: 'template',
          name: 'Harbour',
          fields: [
            {
              field: 'description',
              before: 'A port.\n\nShort sentences.',
              after: 'A port, and its price.\n\nShort sentences.',
            },
          ],
        },
        { kind: 'template', name: 'Pilot', fields: [{ field: 'description', after: 'Never lies.' }] },
        {
          kind: 'template',
          name: 'Tide',
          fields: [{ field: 'description', before: 'It turns.', after: '' }],
        },
      ],
    },
  ],
  [
    'plan-set',
    () => [
      '../../sessions/s/plan.yaml',
      `masterArc: null
chapters:
  - {chapterId: ${ids.chapter}, goal: Mei leaves., requiredAssetIds: [${ids.mei}]}`,
    ],
    {
      masterArc: null,
      selectedDirection: '',
      chapters: [{ title: 'Rain', goal: 'Mei leaves.', requiredAssets: ['Mei'], status: 'pending' }],
    } as never,
  ],
  ['asset-item', () => ['assets/x/asset.yaml', 'name: "half a'], null],
  ['plan-set', () => ['../../sessions/s/plan.yaml', 'masterArc: null'], null],
]

test.each(CASES)('a draft of %s is told as the change that it was to be', async (kind, draftOf, change) => {
  // Called inside the test, after the ids are set. The path is joined to the project's address as
  // plain text, so one that begins with '../../' is stored with its dots.
  const [path, content, operation = 'update'] = draftOf()
  await store({ kind, content, operation, target_path: `app://projects/${ids.project}/${path}` })
  const told = await described()
  // A plan is compared loosely, since it may carry more fields than the table names. The plan that
  // expects null goes to the strict comparison, as null is no object to match against.
  if (kind === 'plan-set' && change) expect(told).toMatchObject(change)
  else expect(told).toEqual(change)
})

test('the model reads with a draft what it would replace, and what was frozen beside it', async () => {
  const target_path = `app://projects/${ids.project}/chapters/${ids.chapter}/outline.yaml`
  await store({ kind: 'chapter-outline', content: 'outlineSummary: Snow.', target_path })
  // Two files beside the draft, one on each side of the filter: the YAML is passed on to the
  // model, the JSON is held back by its file extension.
  await talk.database.writeTransaction((db) =>
    insertRows(db, {
      agent_document_draft_resources: [
        { draft_id: 'd', filename: 'impact.yaml', content: 'events: The storm' },
        { draft_id: 'd', filename: 'baseline.json', content: '{"secret":1}' },
      ],
    }),
  )
  // The draft is found as 'Rain' although its content has no title or name line: the title then
  // comes from the chapter whose id stands in the target path.
  const [answer] = await talk.call([{ name: 'read_document', args: { kind: 'earlier-draft', name: 'Rain' } }])
  const text = JSON.stringify(answer)
  // 'Snow.' comes from the draft's content and 'The storm' from the file beside it. The tool's
  // name is picked by the kind, as 'chapter-outline' contains 'outline'. The current outline
  // stands in neither stored text and has to be looked up in the chapter.
  for (const said of [
    'Snow.',
    'Rain, outline: It rains.',
    'null clears it',
    'The storm',
    'manage_outline_nodes',
  ])
    expect(text).toContain(said)
  // The word occurs only in baseline.json, so its absence shows that the whole file was left out.
  expect(text).not.toContain('secret')
})
