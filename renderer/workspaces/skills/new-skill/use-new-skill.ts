/*
 * Holds the draft of a new skill, checks it and has it made. A run of `creating` checks first,
 * brings faults into sight and stops there if it finds any; otherwise it sends the draft, ends the
 * unsaved form and passes the skill on. `sentId` is kept with the draft between attempts, and any
 * edit clears it.
 */
import { useState } from 'react'
import {
  isSkillSlug,
  type SkillAgent,
  type SkillDetail,
  type SkillReferenceText,
} from '../../../../shared/skills/index.ts'
import { type MessageKey, useAction, useUnsavedForm } from '../../../shell/index.ts'
import { makeSkill } from '../make-skill.ts'
import { checkReference, checkSkillText, type TextFaults } from '../texts/check-texts.ts'

export const NEW_SKILL_KEY = 'quillVane_skill:new'

const EMPTY = {
  name: '',
  displayName: '',
  description: '',
  bodyMarkdown: '',
  targets: ['writing'] as SkillAgent[],
  isOn: true,
  canAutoTrigger: true,
  references: [] as SkillReferenceText[],
  /** Under which these very words were sent. */
  sentId: undefined as string | undefined,
}
type NewSkillFields = typeof EMPTY

interface NewSkillFaults extends TextFaults {
  references: TextFaults[]
}

const hasFaults = (faults: TextFaults) => Object.keys(faults).length > 0
/**
 * Blanks alone count as empty. Such a reference is neither checked nor sent, so an entry added and
 * left untouched doesn't stand in the way.
 */
const isEmpty = (reference: SkillReferenceText) =>
  Object.values(reference).every((text) => !String(text).trim())

function check({ name, references, ...texts }: NewSkillFields): NewSkillFaults {
  const nameFault: MessageKey | false = !isSkillSlug(name.trim()) && 'settings.skills.editor.errorName'
  return {
    ...checkSkillText(texts),
    ...(nameFault && { name: nameFault }),
    references: references.map((reference) =>
      isEmpty(reference) ? {} : checkReference(reference, references),
    ),
  }
}

export function useNewSkill(onCreated: (skill: SkillDetail) => void) {
  const kept = useUnsavedForm(NEW_SKILL_KEY, EMPTY)
  const form = {
    ...kept,
    // Other words make another skill.
    change: (part: Partial<NewSkillFields>) => kept.change({ ...part, sentId: undefined }),
  }
  /** Once the author wanted to create it, what is wrong is said until it is right. */
  const [isChecked, setChecked] = useState(false)
  // Checked anew with each render, so a fault vanishes as soon as its field is right.
  const faults: NewSkillFaults = isChecked ? check(form.fields) : { references: [] }
  /** The place of the reference that is open; -1 when none is. */
  const [openReference, setOpenReference] = useState(-1)
  const creating = useAction(async () => {
    const found = check(form.fields)
    setChecked(true)
    const faultyReference = found.references.findIndex(hasFaults)
    // What is wrong must be in sight.
    if (faultyReference >= 0) setOpenReference(faultyReference)
    // `references` is always among the keys, so a single key means that no text is at fault. A bad
    // name makes it two.
    const isWhole = Object.keys(found).length === 1 && faultyReference < 0
    // Ends without an error of its own, as the fields already show what is missing.
    if (!isWhole || form.fields.targets.length === 0) return
    const { name, targets, isOn, canAutoTrigger, references, sentId, ...texts } = form.fields
    const draft = {
      ...texts,
      name: name.trim(),
      targetAgents: targets,
      enabled: isOn,
      canAutoTrigger,
      // What the assistant doesn't use by itself, its author starts.
      canCommand: !canAutoTrigger,
      references: references.filter((reference) => !isEmpty(reference)),
    }
    // The id is stored through `kept.change`, because `form.change` would clear it at once. If
    // this attempt fails, the next one with the same words passes it along.
    const created = await makeSkill(draft, sentId, (id) => kept.change({ sentId: id }))
    // Comes only after success, so a failed attempt leaves the draft in place.
    form.end()
    onCreated(created)
  }, 'settings.skills.editor.createFailed')
  return { form, faults, creating, openReference, setOpenReference }
}
