import { useEffect, useRef, useState } from 'react'
import type { SkillDetail } from '../../../../shared/skills/index.ts'
import {
  dropUnsaved,
  keepUnsaved,
  quillVane,
  readUnsaved,
  toContentLocale,
  useAction,
  useTranslation,
  useUnsavedForm,
} from '../../../shell/index.ts'
import { checkSkillFields, type TextFaults } from '../texts/check-texts.ts'
import { fieldsByNow, fieldsOf, type SkillFields, textsOf } from '../texts/skill-fields.ts'

const draftKey = (id: string) => `quillVane_skill:${id}`

/** The author has changed its texts and not saved them yet. */
export const hasSkillDraft = (id: string): boolean => readUnsaved(draftKey(id)) !== undefined

const OPENED_KEY = 'quillVane_openedSkill'

/** The skill that was written in last, or `id` if it was that, as it stood before, should anything be unsaved: it may be gone since. */
export function readOpenedSkill(id?: string): SkillDetail | undefined {
  const opened = readUnsaved(OPENED_KEY)?.value as SkillDetail | undefined
  return opened && opened.id === (id ?? opened.id) && hasSkillDraft(opened.id) ? opened : undefined
}

interface Editing {
  /** As it stood when the author began. */
  opened: SkillDetail
  onSaved: () => void
  onSavedAsNew: (id: string) => void
}

/** The texts of a skill while its author changes them. */
export function useSkillDraft({ opened, onSaved, onSavedAsNew }: Editing) {
  const locale = toContentLocale(useTranslation().lang)
  const { id } = opened
  const [fields] = useState(() => fieldsOf(opened))
  const longTexts = Object.keys(fields).filter((field) => !field.endsWith('.name'))
  const form = useUnsavedForm<SkillFields>(draftKey(id), fields, longTexts)
  const hasChanges = Object.keys(form.changes).length > 0
  useEffect(() => {
    if (hasChanges) keepUnsaved(OPENED_KEY, opened)
  }, [hasChanges, opened])
  const end = () => {
    form.end()
    dropUnsaved(OPENED_KEY)
  }
  const known = useRef({ textHash: opened.textHash, fields })
  const [isGone, setGone] = useState(false)
  /** Once the author wanted to save, what is wrong is said until it is right. */
  const [isChecked, setChecked] = useState(false)
  const faults: Record<string, TextFaults> = isChecked ? checkSkillFields(form.fields) : {}
  /** One for as long as the same request may be sent again. */
  const newId = useRef<string>(undefined)

  const saving = useAction(async () => {
    setChecked(true)
    if (Object.keys(checkSkillFields(form.fields)).length > 0) return
    if (isGone) {
      const { name, targetAgents, canAutoTrigger, canCommand, enabled } = opened
      const own = {
        id: (newId.current ??= crypto.randomUUID()),
        name,
        targetAgents,
        canAutoTrigger,
        canCommand,
        enabled,
      }
      await quillVane.createAgentSkill({ ...own, ...textsOf(form.fields) })
      end()
      onSavedAsNew(own.id)
      return
    }
    const saved = await form.save(
      async (changes) => {
        const { textHash } = known.current
        const texts = textsOf({ ...known.current.fields, ...(changes as SkillFields) })
        try {
          return await quillVane.updateAgentSkill({ id, locale, textHash, ...texts })
        } catch (error) {
          if ((error as { code?: string }).code === 'NOT_FOUND') return 'gone'
          throw error
        }
      },
      async () => {
        const now = await quillVane.getAgentSkill({ id, locale })
        if (!now) return known.current.fields
        const fieldsNow = fieldsByNow(now, known.current.fields, form.changes as SkillFields)
        known.current = { textHash: now.textHash, fields: fieldsNow }
        return fieldsNow
      },
    )
    if (saved === undefined) return
    if (saved === 'gone') return setGone(true)
    end()
    onSaved()
  }, 'settings.skills.saveFailed')

  return { form, hasChanges, end, faults, saving, isGone }
}
