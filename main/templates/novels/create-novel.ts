/*
 * Writes a resolved plan into the database as a novel: the project first, then tasks, outline,
 * plotlines, assets with their relations, and skills last. The id of the new project is handed to
 * each later step. Nothing here opens a transaction or checks the plan, so a caller has to do both
 * beforehand. Parts that the structure leaves out count as empty lists.
 */
import { PROJECT_GENRES, type ProjectLanguage } from '../../../shared/novel/index.ts'
import type { AssetImportance } from '../../../shared/story/index.ts'
import {
  listTemplateAssets,
  type ResolvedStructure,
  templateAssetDetail,
  type TemplatePlanContent,
  templatePlotlineIntent,
  type TemplateSkill,
  type TemplateVolume,
} from '../../../shared/templates/index.ts'
import { cutText } from '../../../shared/text/index.ts'
import { refusal } from '../../ipc/index.ts'
import { createChapters, createOutlineNode, createProject, createWritingTask } from '../../novel/index.ts'
import type { Connection, Env } from '../../runtime/index.ts'
import { activateSkillForProject, createAgentSkill } from '../../skills/index.ts'
import { createAsset, createPlotline, recordRelationChange } from '../../story/index.ts'
import { TEXTS } from '../../texts/index.ts'

/** As long as the type of a relation is where its author writes one. The rest stands in its description. */
const MAX_RELATION_TYPE = 100

/**
 * Makes the novel of a plan that was checked, in a transaction of the caller's: whatever fails takes all of it back.
 * `makerId` tells the skills that the plan brings along from those of other novels.
 */
export function createNovelFromPlan(
  connection: Connection,
  makerId: string,
  { title, genre, language, structure }: TemplatePlanContent,
  env: Env,
): string {
  // A genre that is not among the known ones is left undefined here instead of being passed on as
  // it stands.
  const { id: projectId } = createProject(
    connection,
    {
      title,
      genre: PROJECT_GENRES.find((known) => known === genre),
      language,
      description: structure.summary,
      instructionsMarkdown: rulesOf(structure, language),
      estimatedWordCount: lengthOf(structure),
    },
    env,
  )
  for (const task of structure.tasksTemplate ?? []) createWritingTask(connection, { projectId, ...task }, env)
  createOutline(connection, projectId, structure.volumesOutlineTemplate ?? [], env)
  createPlotlines(connection, projectId, structure, env)
  createWorld(connection, projectId, structure, env)
  for (const [index, skill] of (structure.skillsTemplate ?? []).entries()) {
    // An empty `skillId` counts as none, just as in `listSkillFaults`. The number is the place
    // among all skills of the plan: with a maker '3f2a9c1e-…' the second one gets '3f2a9c1e-2',
    // even if the first one existed already.
    const skillId =
      skill.skillId || createSkill(connection, `${makerId.slice(0, 8)}-${index + 1}`, skill, env)
    takeOnSkill(connection, projectId, skillId, env)
  }
  return projectId
}

/**
 * Drops what is undefined or blank, so that no separator stands beside a gap: 'She begins.',
 * 'Nobody helps.' and a missing climax give two lines, not three.
 */
const joined = (texts: readonly (string | undefined)[], between: string): string =>
  texts.flatMap((text) => text?.trim() || []).join(between)

function rulesOf({ rulesTemplate: rules }: ResolvedStructure, language: ProjectLanguage): string {
  // Looked at before the heading is put in front of it. A heading without a point of view would
  // not be blank, and `joined` would let it through.
  const pov = rules?.pov?.trim()
  return joined(
    [rules?.content, pov && TEXTS[language].novel.pointOfView + pov, ...(rules?.guidelines ?? [])],
    '\n\n',
  )
}

/** What the volumes come to, if the template says it of all of them; otherwise nobody has planned a length. */
function lengthOf({ volumesOutlineTemplate: volumes = [] }: ResolvedStructure): number {
  // Only a missing target is dropped; a target of 0 counts as given. 60,000 and 40,000 come to
  // 100,000, but if one of the two volumes has none, one target stands against two volumes and the
  // answer is 0.
  const targets = volumes.flatMap(({ targetWordCount }) => targetWordCount ?? [])
  return targets.length === volumes.length ? targets.reduce((sum, target) => sum + target, 0) : 0
}

function createOutline(
  connection: Connection,
  projectId: string,
  volumes: readonly TemplateVolume[],
  env: Env,
): void {
  // Writes while it maps: each volume is created in its turn, because its chapters need its id.
  // The chapters themselves are only gathered here, in the order of the volumes.
  const chapters = volumes.flatMap((volume) => {
    const { title, summary, coreConflict, keyClimax, targetWordCount } = volume
    const { id: volumeId } = createOutlineNode(
      connection,
      {
        projectId,
        nodeType: 'volume',
        title,
        summary: joined([summary, coreConflict, keyClimax], '\n'),
        estimatedWordCount: targetWordCount,
      },
      env,
    )
    return (volume.chapters ?? []).map((chapter) => ({
      volumeId,
      title: chapter.title,
      outlineSummary: chapter.summary,
      estimatedWordCount: chapter.targetWordCount,
    }))
  })
  // All at once: each call numbers the chapters of the whole novel.
  if (chapters.length) createChapters(connection, projectId, chapters, env)
}

/** The first one is the most important. */
function createPlotlines(
  connection: Connection,
  projectId: string,
  { plotlinesTemplate: plotlines = [] }: ResolvedStructure,
  env: Env,
): void {
  for (const [index, plotline] of plotlines.entries()) {
    const { name, tags } = plotline
    // Counted over all plotlines, also those skipped below for a blank name. Of three, the first
    // gets 3 and the last 1; if the second is blank, 2 is simply not used.
    const priority = plotlines.length - index
    const intentSummary = templatePlotlineIntent(plotline)
    if (name.trim()) createPlotline(connection, { projectId, name, tags, priority, intentSummary }, env)
  }
}

function createWorld(
  connection: Connection,
  projectId: string,
  structure: ResolvedStructure,
  env: Env,
): void {
  // From the ids inside the template to those of the assets just made. It must be complete before
  // the first relation is written, since either end may be any asset.
  const idOf = new Map<string | undefined, string>()
  for (const { asset } of listTemplateAssets(structure)) {
    const { id } = createAsset(
      connection,
      {
        projectId,
        scope: 'project',
        linkType: 'owned',
        type: asset.type,
        name: asset.name,
        coreSetting: asset.description,
        typedDetail: templateAssetDetail(asset),
        importance: asset.importance as AssetImportance | undefined,
        tags: asset.role?.trim() ? [asset.role.trim()] : [],
      },
      {},
      env,
    )
    idOf.set(asset.id, id)
  }
  for (const { from, to, label } of structure.relationshipsTemplate ?? []) {
    // A label of up to 100 characters is the whole type, and the description stays null. A longer
    // one gives its beginning as the type and stands in full in the description, so nothing of it
    // is lost.
    const relationType = cutText(label.trim(), MAX_RELATION_TYPE)
    // The `!` checks nothing: both ends have to name assets of this structure, which must be
    // settled before the plan gets here.
    const relation = {
      action: 'set',
      sourceAssetId: idOf.get(from)!,
      targetAssetId: idOf.get(to)!,
      relationType,
      description: relationType === label.trim() ? null : label,
    } as const
    recordRelationChange(connection, projectId, relation, env)
  }
}

/** It serves this novel alone: it is off for all others. `mark` tells it from every skill of the same name. */
function createSkill(connection: Connection, mark: string, skill: TemplateSkill, env: Env): string {
  const { name, displayName, description = '', bodyTemplate = '', category } = skill
  // Each run of other characters becomes one hyphen. '补伞的写法' turns into '-', then into nothing,
  // and 'skill' takes its place below. With 45 characters at most, a hyphen and a mark like
  // '3f2a9c1e-1', the name stays within 56.
  const slug = name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-+/, '')
    .slice(0, 45)
  // The written name lives on as the display name where the template gives no other. Line breaks
  // in the description become spaces: 'How mending\nis told.' is stored as 'How mending is told.'
  return createAgentSkill(
    connection,
    {
      name: `${slug || 'skill'}-${mark}`,
      displayName: displayName || name,
      description: description.replace(/\s+/g, ' '),
      bodyMarkdown: bodyTemplate,
      enabled: false,
      targetAgents: ['writing'],
      canAutoTrigger: true,
      category,
      containsUserProse: category === 'style',
    },
    {},
    env,
  ).id
}

function takeOnSkill(connection: Connection, projectId: string, skillId: string, env: Env): void {
  const taken = activateSkillForProject(connection, { projectId, skillId }, env)
  // A refusal comes back as a value. It has to be thrown here, or the caller's transaction would
  // commit a novel that lacks one of its skills.
  if (!taken.ok) throw refusal('skill_not_usable', `The novel cannot take on a skill: ${taken.reason}.`)
}
