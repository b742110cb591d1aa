/*
 * Offers weighted changes to one computer's database, keyed by the name a step carries. A deed
 * works in two stages: given the scene, it checks that the ids it needs are there, then answers
 * with a task for a connection, which the caller hands to History.author. New words are drawn
 * inside the task and not before, because History.author notes its word count first and, if the
 * task throws, marks the words drawn since then as unwanted. Variants are picked by the remainder
 * of the scene's place, so the same step chooses the same again.
 */
import {
  createChapter,
  createOutlineNode,
  updateChapter,
  updateOutlineNode,
  updateProjectMetadata,
} from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import {
  createAgentSkill,
  deleteAgentSkill,
  getAgentSkillById,
  updateAgentSkill,
} from '../../skills/index.ts'
import {
  createAsset,
  createPlotline,
  deleteAsset,
  deletePlotline,
  findPlotline,
  linkPlotlineAsset,
  openPlotlinePromise,
  recordPlotlineEffect,
  recordRelationChange,
  recordStateDelta,
  retractStateDelta,
  updateAsset,
  updatePlotline,
} from '../../story/index.ts'
import { recordEntityCreate } from '../outbox/index.ts'
import type { Scene } from './scene.ts'

/**
 * A chain of && answers with its first falsy part, hence the empty string and undefined beside the
 * task. The caller tests only for truth, so either one means that the step is skipped.
 */
type AuthorsDeed = (scene: Scene) => ((db: Connection) => unknown) | '' | undefined

/** With how often each comes. Nothing happens where what it needs isn't there. */
export const AUTHORS_DEEDS: Record<string, [weight: number, deed: AuthorsDeed]> = {
  'add a chapter': [
    5,
    ({ novel, volume, word }) =>
      novel && ((db) => createChapter(db, { projectId: novel, volumeId: volume ?? null, title: word() })),
  ],
  'name a chapter': [
    6,
    ({ chapter, word }) => chapter && ((db) => updateChapter(db, { id: chapter, title: word() })),
  ],
  'plan a chapter': [
    4,
    ({ chapter, word }) => chapter && ((db) => updateChapter(db, { id: chapter, outlineSummary: word() })),
  ],
  'move a chapter': [
    6,
    ({ chapter, volume }) =>
      chapter && volume && ((db) => updateChapter(db, { id: chapter, volumeId: volume })),
  ],
  'add a volume': [
    2,
    ({ novel, word }) =>
      novel && ((db) => createOutlineNode(db, { projectId: novel, nodeType: 'volume', title: word() })),
  ],
  'move a volume': [
    3,
    ({ volume, place }) => volume && ((db) => updateOutlineNode(db, volume, { orderIndex: place % 4 })),
  ],
  'name a volume': [
    2,
    ({ volume, word }) => volume && ((db) => updateOutlineNode(db, volume, { title: word() })),
  ],
  'add an asset': [
    3,
    ({ novel, place, word }) =>
      novel &&
      ((db) => createAsset(db, { projectId: novel, name: word(), type: place % 3 ? 'character' : 'event' })),
  ],
  'name an asset': [3, ({ asset, word }) => asset && ((db) => updateAsset(db, { id: asset, name: word() }))],
  'describe an asset': [
    3,
    ({ asset, place, word }) =>
      asset &&
      ((db) =>
        updateAsset(db, place % 2 ? { id: asset, coreSetting: word() } : { id: asset, tags: [word()] })),
  ],
  'delete an asset': [3, ({ asset }) => asset && ((db) => deleteAsset(db, asset))],
  'tell a state': [
    5,
    ({ novel, asset, chapter, place, word }) =>
      novel &&
      asset &&
      ((db) =>
        recordStateDelta(db, novel, {
          assetId: asset,
          facet: place % 2 ? 'place' : 'mood',
          action: 'set',
          value: word(),
          sourceChapterId: place % 3 ? (chapter ?? null) : null,
        })),
  ],
  'take back a state': [
    2,
    ({ novel, state }) => novel && state && ((db) => retractStateDelta(db, novel, state)),
  ],
  'tell a relation': [
    4,
    ({ novel, asset, otherAsset, chapter, place, word }) =>
      novel && asset && otherAsset && asset !== otherAsset
        ? (db) =>
            recordRelationChange(db, novel, {
              action: 'set',
              sourceAssetId: asset,
              targetAssetId: otherAsset,
              relationType: word(),
              sourceChapterId: place % 2 ? (chapter ?? null) : null,
            })
        : undefined,
  ],
  'add a plotline': [
    2,
    ({ novel, word }) => novel && ((db) => createPlotline(db, { projectId: novel, name: word() })),
  ],
  'name a plotline': [
    3,
    ({ plotline, asset, word }) =>
      plotline &&
      ((db) => {
        // The version is read in the same task, just before the update, so what is expected is
        // what stands in this database now.
        updatePlotline(db, {
          id: plotline,
          name: word(),
          expectedVersion: findPlotline(db, plotline)!.version,
        })
        // The asset is optional here, unlike the plotline: without one the deed still gives the
        // new name.
        if (asset) linkPlotlineAsset(db, plotline, asset)
      }),
  ],
  'delete a plotline': [
    2,
    ({ plotline }) => plotline && ((db) => deletePlotline(db, plotline, findPlotline(db, plotline)!.version)),
  ],
  'make a promise': [
    3,
    ({ novel, plotline, chapter, word }) =>
      novel &&
      plotline &&
      chapter &&
      ((db) => {
        // The effect has to be recorded first, since the promise below points to it by its id.
        const { id } = recordPlotlineEffect(db, novel, {
          plotlineId: plotline,
          sourceChapterId: chapter,
          meaning: word(),
        })
        openPlotlinePromise(db, novel, { plotlineId: plotline, openedEffectId: id, description: word() })
      }),
  ],
  'add a skill': [
    1,
    ({ word }) =>
      (db) =>
        addSkill(db, word),
  ],
  'rewrite a skill': [
    3,
    ({ skill, word }) => skill && ((db) => updateAgentSkill(db, { id: skill, bodyMarkdown: word() })),
  ],
  'change references': [
    3,
    ({ skill, place, word }) => skill && ((db) => changeReferences(db, skill, place, word)),
  ],
  'delete a skill': [1, ({ skill }) => skill && ((db) => deleteAgentSkill(db, skill))],
  'remember something': [
    2,
    ({ word }) =>
      (db) => {
        // One word is both id and content, so the row and its outbox entry can be named without
        // asking for another id.
        const text = word()
        db.prepare('INSERT INTO user_memories (id, content, created_at, updated_at) VALUES (?, ?, 1, 1)').run(
          text,
          text,
        )
        // The row above is inserted with plain SQL, so its creation is recorded for sync by hand,
        // under the same id.
        recordEntityCreate(db, 'user_memories', text)
      },
  ],
  'name the novel': [
    2,
    ({ novel, word }) => novel && ((db) => updateProjectMetadata(db, { id: novel, title: word() })),
  ],
}

/**
 * Draws four words in a fixed order. If the next word is <12>, ink gets <12>, wax <13>, the
 * description <14> and the body <15>, and the skill is named skill-14. Also used to set up the
 * first skill of a history.
 */
export function addSkill(db: Connection, word: () => string): void {
  const references = ['ink', 'wax'].map((name) => ({ name, description: 'More.', bodyMarkdown: word() }))
  const description = word()
  // The slice takes off the angle brackets, so the name has the word's number but does not count
  // as a second place where the word stands.
  const name = `skill-${description.slice(1, -1)}`
  createAgentSkill(db, { name, description, bodyMarkdown: word(), targetAgents: ['writing'], references })
}

/**
 * Reads the whole list, changes one entry and writes the whole list back.
 */
function changeReferences(db: Connection, id: string, place: number, word: () => string): void {
  const references = getAgentSkillById(db, id)!.references.map(({ name, description, bodyMarkdown }) => ({
    name,
    description: description ?? 'More.',
    bodyMarkdown,
  }))
  // Runs from 0 to the length itself, where the length means one past the end. With two
  // references, place 7 gives 1 and rewrites the second, while place 8 gives 2 and adds a third.
  const at = place % (references.length + 1)
  // With two references, place 10 removes the second. Place 5 points past the end, so splice
  // removes nothing and the list is written back as it was.
  if (place % 5 === 0) references.splice(at, 1)
  else {
    const bodyMarkdown = word()
    // A reference that is there keeps its name and description and gets only a new body. A new one
    // is named after its word, so <12> makes part-12.
    const part = references[at] ?? { name: `part-${bodyMarkdown.slice(1, -1)}`, description: 'More.' }
    references[at] = { ...part, bodyMarkdown }
  }
  updateAgentSkill(db, { id, references })
}
