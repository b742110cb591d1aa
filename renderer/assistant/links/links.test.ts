/*
 * Checks the way from the tool calls of an answer to the links below it. Made-up calls go through
 * `committedTurnArtifacts`, which finds each written thing once, through `linkedTurnArtifacts`,
 * which leaves out what a row already shows, and through `groupArtifacts`, which joins things of a
 * kind. The real artifact kinds of the dock are used, so they have to be loaded before the first
 * case.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import type { ToolArtifactRef } from '../../../shared/assistant/index.ts'
import type { ToolItem } from '../../../shared/assistant/turn/index.ts'
import { loadArtifactKinds, registerArtifactKinds } from '../artifact-kinds.ts'
import { groupArtifacts } from './artifact-groups.ts'
import { committedTurnArtifacts, linkedTurnArtifacts } from './turn-artifacts.ts'

// The stub reports no runs: its subscription never fires and its list is empty.
vi.mock('../../shell/quill-vane.ts', () => ({
  quillVane: {
    onAiAssistantRunSummariesChanged: () => () => {},
    listAiAssistantRunSummaries: async () => [],
  },
}))
// A reference whose kind is not found is dropped by `artifactOf`, so without this step the cases
// that expect something in the dock would come out empty.
beforeAll(async () => {
  registerArtifactKinds(async () => (await import('../dock/kinds.ts')).artifactKinds)
  await loadArtifactKinds()
})

/**
 * The conversation `s` matters to the ideas below: a brief with the id `s` is linked, one with the
 * id `other` is not.
 */
const RUN = { sessionId: 's', runId: 'r' }
/**
 * A committed call with one reference. `receipt` is spread last, so a case can overrule `ok` or
 * add `changed` and `batchId`. The id doubles as the instance id, which is why an expected change
 * can be told by `i2`.
 */
const wrote = (ref: Partial<ToolArtifactRef>, id = 'i1', toolName = 'edit_document', receipt = {}) =>
  ({
    kind: 'tool',
    id,
    toolName,
    toolInstanceId: id,
    state: 'completed',
    resultPreview: JSON.stringify({
      ok: true,
      status: 'committed',
      artifactRefs: [{ title: '', projectId: 'p', ...ref }],
      ...receipt,
    }),
  }) as ToolItem
const call = (toolName: string, result: object) =>
  ({
    kind: 'tool',
    id: toolName,
    toolName,
    state: 'completed',
    argsText: '{}',
    resultPreview: JSON.stringify({ ok: true, ...result }),
  }) as ToolItem
/**
 * Its reference list is empty and its status is not committed, so only `proposalsOf` can find
 * something in it. Given twice, it still leads to one page, because both finds share a key.
 */
const proposed = call('manage_plotlines', {
  status: 'pending_author',
  projectId: 'p',
  items: [{ kind: 'proposal', id: 'tide' }],
  artifactRefs: [],
})
const chapter = (id: string, title = id) => ({ kind: 'chapter' as const, id, title })

// Each row holds a name, the calls and what they should leave, in the order of first touch. In the
// first row three calls write chapter `a`: `joined` lays the later reference over the earlier one,
// so the change of `i2` outlives the noting down in `i3`. The rows on earlier versions also hold
// calls that must leave nothing, such as a staged document, a failed write and an address with a
// stray percent sign.
test.each<[string, ToolItem[], object[]]>([
  [
    'a chapter that was written twice and then noted down keeps its latest change',
    [
      wrote(chapter('a')),
      wrote(chapter('a', 'New'), 'i2'),
      wrote(chapter('a', 'New'), 'i3', 'sync_chapter_story'),
    ],
    [{ ref: { kind: 'chapter', title: 'New', change: { runId: 'r', toolInstanceId: 'i2' } } }],
  ],
  [
    'rules, the overview and found plotlines lead to the pages of the novel',
    [
      wrote({ kind: 'project-rules', id: 'p' }),
      wrote({ kind: 'project-synopsis', id: 'p' }),
      proposed,
      proposed,
    ],
    [
      { page: 'project-rules', projectId: 'p' },
      { page: 'project-synopsis', projectId: 'p' },
      { page: 'proposals', projectId: 'p' },
    ],
  ],
  [
    'a text that stayed as it was is not there',
    [wrote(chapter('a'), 'i', 'edit_document', { changed: false })],
    [],
  ],
  ['a refused call is not there', [wrote(chapter('a'), 'i', 'edit_document', { ok: false })], []],
  ['what has no viewer has no link', [wrote({ kind: 'report', id: 'r' })], []],
  ['the idea of another conversation has none either', [wrote({ kind: 'brief', id: 'other' })], []],
  [
    'what an earlier version wrote is known by its address, or by its id',
    [
      call('manage_document', { status: 'committed', path: 'app://projects/p/chapters/a%20b/body.md' }),
      call('write_chapter_content', { chapterId: 'c' }),
      call('write_chapter_content', { chapterId: 'd', success: false }),
      call('fetch_assets', { assetId: 'e' }),
      call('manage_template_components', { status: 'committed', templateId: 'f' }),
    ],
    [{ ref: { kind: 'chapter', id: 'a b', projectId: 'p' } }, { ref: { id: 'c' } }],
  ],
  [
    'what an earlier version made of a pitch, a template or a whole world',
    [
      call('manage_document', { status: 'committed', path: 'app://sessions/s/pitch/premise' }),
      call('manage_document', { status: 'committed', path: 'app://templates/t/template.yaml' }),
      { ...call('create_world_and_entities', {}), argsText: '{"entities":[{}]}' },
      call('create_assets', {}),
      call('propose_plotline', { status: 'pending_author', projectId: 'p', proposalId: 'q' }),
    ],
    [
      { ref: { kind: 'brief', id: 's' } },
      { ref: { kind: 'template', id: 't' } },
      { ref: { kind: 'earlier-change', id: 'create_world_and_entities', runId: 'r' } },
      { page: 'proposals', projectId: 'p' },
    ],
  ],
  [
    'what an earlier version made of a novel, of a package or with a report, and not what it only drafted',
    [
      call('create_project', { status: 'committed', path: 'app://projects/p/' }),
      call('commit_document', {
        status: 'committed',
        path: 'app://projects/p/assets/package.yaml',
        details: {
          created: [
            { id: 'a', kind: 'character', path: 'app://projects/p/assets/a/asset.yaml' },
            { id: 'r', kind: 'relation', path: 'app://projects/p/relations/r.yaml' },
            { id: 'v', kind: 'volume' },
          ],
        },
      }),
      call('publish_deconstruction_result', { details: { reportId: 'r', templateId: 't' } }),
      call('manage_document', { status: 'staged', path: 'app://projects/p/chapters/c/body.md' }),
      call('manage_document', { status: 'committed', path: 'app://projects/p/chapters/100%/body.md' }),
    ],
    [
      { place: 'novel', projectId: 'p' },
      { ref: { kind: 'asset', id: 'a' } },
      { ref: { kind: 'outline' } },
      { ref: { kind: 'template', id: 't' } },
    ],
  ],
  [
    'a plan is known by its batch',
    [wrote({ kind: 'plan', id: 's' }, 'i', 'manage_chapter_plans', { batchId: 'b' })],
    [{ ref: { kind: 'plan', batchId: 'b', toolInstanceId: 'i' } }],
  ],
])('%s', (_name, items, expected) => {
  // Only the listed members are compared, so a row names just what it is about.
  expect(committedTurnArtifacts(items, RUN)).toMatchObject(expected)
  expect(committedTurnArtifacts(items, RUN)).toHaveLength(expected.length)
})

// Two writes of chapter `a` make one artifact, which its row already shows, so 0 links remain. Two
// chapters keep both links. A novel keeps its single link, as `linkedTurnArtifacts` counts only
// dock artifacts and the synopsis page as shown in a row.
test.each([
  ['one chapter, however often it was written', [wrote(chapter('a')), wrote(chapter('a'), 'i2')], 0],
  ['two chapters', [wrote(chapter('a')), wrote(chapter('b'), 'i2')], 2],
  ['a novel, to which no row leads', [wrote({ kind: 'project', id: 'p' }, 'i', 'create_project')], 1],
])('what an answer links below itself: %s', (_name, items, count) => {
  expect(linkedTurnArtifacts(items, RUN)).toHaveLength(count)
})

test('several of a kind open together, changes of the outline in the outline', () => {
  const node = (id: string) => wrote({ kind: 'outline', id }, id, 'manage_outline_nodes')
  // Nodes and chapters alternate on purpose: grouping has to gather them by kind and keep the
  // order in which each group began.
  const artifacts = committedTurnArtifacts(
    [node('v1'), wrote(chapter('a')), node('v2'), wrote(chapter('b'))],
    RUN,
  )
  const groups = groupArtifacts(artifacts)
  // The outline brings its own view of several nodes, with both marked. The chapters get the
  // general collection that `togetherOf` falls back to.
  expect(groups.map(({ together }) => together)).toMatchObject([
    { kind: 'outline', id: 'p', marked: ['v1', 'v2'] },
    { kind: 'collection', entries: [{ id: 'a' }, { id: 'b' }] },
  ])
})
