import { useEffect, useMemo, useRef, useState } from 'react'
import type { SkillDetail } from '../../../../shared/skills/index.ts'
import {
  ownUnsaved,
  quillVane,
  readUnsaved,
  toContentLocale,
  unsavedKeys,
  useAction,
  useTranslation,
  useUnsavedForm,
} from '../../../shell/index.ts'
import { makeSkill } from '../make-skill.ts'
import { checkSkillFields, type TextFaults } from '../texts/check-texts.ts'
import {
  fieldsByNow,
  fieldsOf,
  MAIN,
  type SkillFields,
  textsOf,
  withoutEmptyDrafts,
  withWrittenReferences,
} from '../texts/skill-fields.ts'

const draftKey = (id: string) => `quillVane_skill:${id}`

/** The author has changed its texts and not saved them yet. */
export const hasSkillDraft = (id: string): boolean => readUnsaved(draftKey(id)) !== undefined

/** Each has a key of its own, since another window may write in another skill. */
const openedKey = (id: string) => `quillVane_openedSkill:${id}`

/** `id`, or else the skill that its author began last, as it stood before, should anything be unsaved: it may be gone since. */
export function readOpenedSkill(id?: string): SkillDetail | undefined {
  const [latest] = unsavedKeys(openedKey(id ?? ''))
    .map((key) => readUnsaved(key) as { value: SkillDetail; keptAt: number })
    .filter(({ value: opened }) => opened.id === (id ?? opened.id) && hasSkillDraft(opened.id))
    .sort((one, other) => other.keptAt - one.keptAt)
  return latest?.value
}

/** What others have deleted is still whole for an author who goes on writing in it, also after the program has ended. */
function resume(opened: SkillDetail): SkillDetail {
  const { changes = {} } = (readUnsaved(draftKey(opened.id))?.value ?? {}) as { changes?: SkillFields }
  return withWrittenReferences(opened, readOpenedSkill(opened.id) ?? opened, changes)
}

/** Beside the texts, the id under which they were sent to become a new skill. */
const SENT_ID = `${MAIN}.sentId`

/** References come and go, and all but their names is too long to be replaced unseen. */
const isLong = (field: string) => !field.endsWith('.name')

interface Editing {
  /** As it stood when the author began. */
  opened: SkillDetail
  /** With the skill as it is stored now. */
  onSaved: (saved: SkillDetail) => void
  onSavedAsNew: (made: SkillDetail) => void
}

/** The texts of a skill while its author changes them. */
export function useSkillDraft({ opened: stored, onSaved, onSavedAsNew }: Editing) {
  const locale = toContentLocale(useTranslation().lang)
  const [opened] = useState(() => resume(stored))
  const { id } = opened
  const [fields] = useState(() => fieldsOf(opened))
  const kept = useUnsavedForm<SkillFields>(draftKey(id), fields, isLong)
  const form = {
    ...kept,
    // Other texts make another skill.
    change: (part: SkillFields) => kept.change({ ...withoutEmptyDrafts(part), [SENT_ID]: undefined }),
  }
  const hasChanges = Object.keys(form.changes).length > 0
  const keptOpened = useMemo(() => ownUnsaved(openedKey(id)), [id])
  useEffect(() => {
    if (hasChanges) keptOpened.keep(opened)
    else keptOpened.drop()
  }, [hasChanges, opened, keptOpened])
  const end = () => {
    form.end()
    keptOpened.drop()
  }
  const known = useRef({ textHash: opened.textHash, fields })
  const [isGone, setGone] = useState(false)
  /** Once the author wanted to save, what is wrong is said until it is right. */
  const [isChecked, setChecked] = useState(false)
  const faults: Record<string, TextFaults> = isChecked ? checkSkillFields(form.fields) : {}

  const saving = useAction(async () => {
    setChecked(true)
    if (Object.keys(checkSkillFields(form.fields)).length > 0) return
    if (isGone) {
      const { name, targetAgents, canAutoTrigger, canCommand, enabled, category, containsUserProse } = opened
      const draft = {
        name,
        targetAgents,
        canAutoTrigger,
        canCommand,
        enabled,
        containsUserProse,
        ...(category && { category }),
        ...textsOf(form.fields),
      }
      const made = await makeSkill(draft, form.fields[SENT_ID], (sentId) =>
        kept.change({ [SENT_ID]: sentId }),
      )
      end()
      onSavedAsNew(made)
      return
    }
    let saved: SkillDetail | undefined
    try {
      saved = await form.save(
        (changes) => {
          const { textHash } = known.current
          const texts = textsOf({ ...known.current.fields, ...(changes as SkillFields) })
          return quillVane.updateAgentSkill({ id, locale, textHash, ...texts })
        },
        async () => {
          const now = await quillVane.getAgentSkill({ id, locale })
          if (!now) return known.current.fields
          const fieldsNow = fieldsByNow(now, known.current.fields, form.changes as SkillFields)
          known.current = { textHash: now.textHash, fields: fieldsNow }
          return fieldsNow
        },
      )
    } catch (error) {
      // Outside of `save`, which would take the words for saved and keep them no longer.
      if ((error as { code?: string }).code === 'NOT_FOUND') return setGone(true)
      throw error
    }
    if (saved === undefined) return
    end()
    onSaved(saved)
  }, 'settings.skills.saveFailed')

  return { form, hasChanges, end, faults, saving, isGone }
}
