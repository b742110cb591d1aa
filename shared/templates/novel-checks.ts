import { ASSET_IMPORTANCES } from '../story/index.ts'
import { comparableText } from '../text/index.ts'
import { TemplateError, type TemplateFaultCode, type TemplateFaultValues } from './faults.ts'
import { listTemplateAssets } from './products.ts'
import type { ResolvedStructure } from './resolve.ts'

// A template may be saved as soon as its parts fit together. What a novel refuses shows only with the values filled in,
// and pages, plans and the creation itself look for it by this one list.

/** Of what a novel's parts can hold, where values may have made a text longer. */
const MAX_LENGTHS = { taskTitle: 300, taskGoal: 6000, skillDescription: 400, skillBody: 24_000 }

/** Why no novel can be made of it. */
export function listNovelFaults(structure: ResolvedStructure): TemplateError[] {
  const faults: TemplateError[] = []
  const report = (code: TemplateFaultCode, values: TemplateFaultValues = {}) =>
    void faults.push(new TemplateError(code, values))
  const checkLength = (name: string, text: string, limit: number) => {
    if (text.trim().length > limit) report('textTooLong', { name: name || text.slice(0, 40), limit })
  }

  const names = new Map<string, string>()
  const ids = new Map<string, string>()
  for (const { asset } of listTemplateAssets(structure)) {
    const name = asset.name.trim()
    const comparable = comparableText(name)
    if (!name) report('assetUnnamed')
    else if (names.has(comparable)) report('assetRepeated', { name })
    names.set(comparable, name)
    if (asset.id) ids.set(asset.id, name)
    if (asset.importance !== undefined && !ASSET_IMPORTANCES.some((known) => known === asset.importance))
      report('assetImportance', { name })
  }

  const relationships = new Set<string>()
  for (const { from, to, label } of structure.relationshipsTemplate ?? []) {
    const ends = { from: ids.get(from) ?? '', to: ids.get(to) ?? '' }
    const key = JSON.stringify([from, to, comparableText(label.trim())])
    if (from === to) report('relationshipToItself', { name: ends.from })
    else if (!label.trim()) report('relationshipUnlabelled', ends)
    else if (relationships.has(key)) report('relationshipRepeated', { ...ends, label: label.trim() })
    relationships.add(key)
  }

  for (const [index, { title, chapters = [] }] of (structure.volumesOutlineTemplate ?? []).entries()) {
    if (!title.trim()) report('volumeUntitled', { number: index + 1 })
    for (const [place, chapter] of chapters.entries())
      if (!chapter.title.trim()) report('chapterUntitled', { number: place + 1, name: title.trim() })
  }

  for (const { title, goal } of structure.tasksTemplate ?? []) {
    if (!title.trim() || !goal.trim()) report('taskIncomplete')
    checkLength(title, title, MAX_LENGTHS.taskTitle)
    checkLength(title, goal, MAX_LENGTHS.taskGoal)
  }

  for (const skill of structure.skillsTemplate ?? []) {
    if (skill.skillId) continue
    const { name, displayName = name, description = '', bodyTemplate = '' } = skill
    if (!description.trim() || !bodyTemplate.trim()) report('skillIncomplete', { name: displayName })
    checkLength(displayName, description, MAX_LENGTHS.skillDescription)
    checkLength(displayName, bodyTemplate, MAX_LENGTHS.skillBody)
  }
  return faults
}
