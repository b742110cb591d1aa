import { useRef, useState } from 'react'
import {
  isSkillSlug,
  type SkillAgent,
  type SkillDetail,
  type SkillReferenceText,
} from '../../../../shared/skills/index.ts'
import { type MessageKey, quillVane, useAction, useUnsavedForm } from '../../../shell/index.ts'
import { checkReference, checkSkillText, type TextFaults } from '../texts/check-texts.ts'

const EMPTY = {
  name: '',
  displayName: '',
  description: '',
  bodyMarkdown: '',
  targets: ['writing'] as SkillAgent[],
  isOn: true,
  canAutoTrigger: true,
  references: [] as SkillReferenceText[],
}
type NewSkillFields = typeof EMPTY

interface NewSkillFaults extends TextFaults {
  references: TextFaults[]
}

const hasFaults = (faults: TextFaults) => Object.keys(faults).length > 0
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

export function useNewSkill(onCreated: (skill: SkillDetail) => void | Promise<void>) {
  const form = useUnsavedForm('quillVane_skill:new', EMPTY)
  /** Once the author wanted to create it, what is wrong is said until it is right. */
  const [isChecked, setChecked] = useState(false)
  const faults: NewSkillFaults = isChecked ? check(form.fields) : { references: [] }
  /** The place of the reference that is open; -1 when none is. */
  const [openReference, setOpenReference] = useState(-1)
  /** Sent again without an answer, it makes the same skill. */
  const id = useRef<string>(undefined)
  const creating = useAction(async () => {
    const found = check(form.fields)
    setChecked(true)
    const faultyReference = found.references.findIndex(hasFaults)
    // What is wrong must be in sight.
    if (faultyReference >= 0) setOpenReference(faultyReference)
    const isWhole = Object.keys(found).length === 1 && faultyReference < 0
    if (!isWhole || form.fields.targets.length === 0) return
    const { name, displayName, description, bodyMarkdown, targets, isOn, canAutoTrigger, references } =
      form.fields
    id.current ??= crypto.randomUUID()
    try {
      const created = await quillVane.createAgentSkill({
        id: id.current,
        name: name.trim(),
        displayName,
        description,
        bodyMarkdown,
        targetAgents: targets,
        enabled: isOn,
        canAutoTrigger,
        // What the assistant doesn't use by itself, its author starts.
        canCommand: !canAutoTrigger,
        references: references.filter((reference) => !isEmpty(reference)),
      })
      form.end()
      await onCreated(created)
    } catch (error) {
      // Refused: nothing was made.
      if (error instanceof Error && 'code' in error) id.current = undefined
      throw error
    }
  }, 'settings.skills.editor.createFailed')
  return { form, faults, creating, openReference, setOpenReference }
}
