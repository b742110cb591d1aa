/*
 * Turns each reason for a refusal into a message that says what went wrong, that no novel exists,
 * and which call to make next. The figures and names come from the refusal itself. Where a preset
 * id was the trouble, the presets that can be bound are read from the database and added, so the
 * model can copy an id instead of guessing one.
 */
import type { Connection } from '../../../../runtime/index.ts'
import { listBindableStylePresets } from '../../../../skills/index.ts'
import type { StyleRefusal } from './novel-with-style.ts'

/** What a model reads of a refused way of writing, so that its next call can be right. */
export function describeCreateProjectStyleRefusal(connection: Connection, refusal: StyleRefusal): string {
  // There is no default on purpose: with a string as return type, a new reason without a case here
  // is a type error under strict checks.
  switch (refusal.reason) {
    case 'style_channel_conflict':
      return `One novel takes ONE style decision, but this call carried both stylePresetSkillId ("${refusal.skillId}") and newStyleSkill ("${refusal.skillName}"), so the novel was NOT created. Retry with exactly one: the preset id when the author picked from the catalog, newStyleSkill when the author described their own style.`
    case 'new_style_name_taken':
      return `The skill slug "${refusal.skillName}" is already taken (any source, enabled or not), so the novel was NOT created. Retry newStyleSkill with a distinct slug — never reuse a preset's slug; append something book-specific.`
    case 'new_style_catalog_full':
      return `The skill catalog is full (${refusal.count}/${refusal.cap}), so the novel was NOT created. Retry without newStyleSkill — write the author's style into the rules document at 阶段四 instead — or ask the author to delete a skill in Settings first.`
    // The model wrote this description and can shorten it, so that is the first way out offered.
    // With 7900 of 8000 used and 420 needed, it reads "7900/8000 chars used" and "needs 420".
    case 'new_style_budget_blocked':
      return `The resident skill budget is full (${refusal.usedChars}/${refusal.budgetChars} chars used, this skill's description needs ${refusal.candidateChars}), so the novel was NOT created. Retry with a shorter description, or ask the author to disable a skill in Settings first.`
    // A preset's text is not the model's to shorten, so the advice is to go on without it and bind
    // a style later.
    case 'style_budget_blocked':
      return `The resident skill budget is full (${refusal.usedChars}/${refusal.budgetChars} chars used, this preset needs ${refusal.candidateChars}), so the novel was NOT created. Retry without stylePresetSkillId, then ask the author to disable a skill in Settings before binding a style.`
    case 'style_not_found':
      return `No skill with id "${refusal.skillId}" exists, so the novel was NOT created.${presets(connection)}`
    case 'style_not_a_preset':
      return `Skill "${refusal.skillId}" is not a 文风预设 (style preset), so the novel was NOT created.${presets(connection)}`
    case 'style_not_bindable':
      return `Style preset "${refusal.skillId}" cannot be bound to a novel, so the novel was NOT created.${presets(connection)}`
  }
}

/**
 * Read when the message is made, so the ids are those that can be bound now. Each is quoted to be
 * copied exactly; an empty list gives the advice to leave the preset out, since no id could work.
 */
function presets(connection: Connection): string {
  const ids = listBindableStylePresets(connection).map(({ id }) => `"${id}"`)
  return ids.length
    ? ` Available preset ids: ${ids.join(', ')}. Call list_skills with category="style" and bindable=true, then copy one id verbatim or omit stylePresetSkillId.`
    : ' This device has no bindable style presets; confirm with list_skills(category="style", bindable=true), then omit stylePresetSkillId.'
}
