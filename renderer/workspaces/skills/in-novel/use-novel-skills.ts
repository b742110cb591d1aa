/*
 * Joins the skills of this device with the bindings of one novel into groups, and changes these
 * bindings one at a time. `toggle` lets go of a bound row, takes on a free one, or parks it in
 * `wanted` when it would be a second style; `choice` then carries the question until `takeOn` or
 * `leaveChoice` answers it. Taking on and letting go both run through `change`, which owns the
 * pending key, the error of each row and the refresh after a success.
 */
import { useState } from 'react'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import type { SkillBindingResult } from '../../../../shared/skills/index.ts'
import { quillVane, requireSignedInAccount, useRead, useTranslation } from '../../../shell/index.ts'
import { useSkills } from '../../../skills/index.ts'
import { groupNovelSkills, isStyle, type NovelSkillRow } from './skill-rows.ts'

/** A style that the author wants, and those that the novel follows already. */
export interface StyleChoice {
  wanted: NovelSkillRow
  followed: NovelSkillRow[]
}

/** The skills of a novel, and the one change of them that may be underway. */
export function useNovelSkills({ id: projectId }: ProjectRecord) {
  const { t, lang: locale } = useTranslation()
  const skills = useSkills()
  const bindings = useRead(
    `skills of a novel:${projectId}:${locale}`,
    () => quillVane.listSkillBindings({ projectId, locale }),
    { shows: ['skills', 'novels'], projectId },
  )
  // Undefined until both reads have a value, so nobody sees skills sorted without their bindings.
  const groups = skills.value && bindings.value && groupNovelSkills(skills.value, bindings.value)
  const [pendingKey, setPendingKey] = useState<string>()
  const [errors, setErrors] = useState<Partial<Record<string, string>>>({})
  const [wanted, setWanted] = useState<NovelSkillRow>()
  // Leaves out the row itself by its key, and gives an empty list while the groups are missing.
  const stylesBeside = ({ key }: NovelSkillRow) =>
    groups?.project.filter((row) => isStyle(row) && row.key !== key) ?? []
  // Another window or the assistant may change them while the author is asked.
  const choice: StyleChoice | undefined = wanted && { wanted, followed: stylesBeside(wanted) }
  // Set while rendering, which React answers with another render at once. It can't loop: without
  // `wanted` there is no `choice`, and the condition no longer holds.
  if (choice?.followed.length === 0) setWanted(undefined)

  // Undefined stands for success here, and `change` relies on that to tell whether to refresh.
  const refusalOf = (answer: SkillBindingResult): string | undefined => {
    if (answer.ok) return undefined
    if (answer.reason !== 'budget_blocked') return t('novel.settings.skills.notBindable')
    const { usedChars, budgetChars, candidateChars } = answer
    return t('novel.settings.skills.budgetBlocked', {
      used: usedChars,
      budget: budgetChars,
      need: candidateChars,
    })
  }
  // `perform` resolves to the text of a refusal or to undefined; if it rejects, `failed` takes the
  // place of that text.
  const change = async (row: NovelSkillRow, perform: () => Promise<string | undefined>, failed: string) => {
    if (pendingKey !== undefined || !requireSignedInAccount()) return
    setPendingKey(row.key)
    setErrors((others) => ({ ...others, [row.key]: undefined }))
    const error = await perform().catch(() => failed)
    // The pending key is held until the refresh has resolved, so that no further change starts
    // from the old bindings.
    if (error === undefined) await bindings.refresh()
    setErrors((others) => ({ ...others, [row.key]: error }))
    setPendingKey(undefined)
    setWanted(undefined)
  }
  // The skill can be asserted because `groupNovelSkills` makes rows without one from bindings
  // alone, and `toggle` sends bound rows to `letGo`.
  const takeOn = (row: NovelSkillRow, replaced: readonly NovelSkillRow[] = []) =>
    change(
      row,
      async () => {
        // Rows without a binding fall out, as `flatMap` flattens their empty array to nothing.
        const replaceBindingIds = replaced.flatMap(({ binding }) => binding?.id ?? [])
        return refusalOf(
          await quillVane.bindSkillToProject({ projectId, skillId: row.skill!.id, replaceBindingIds }),
        )
      },
      t('novel.settings.skills.bindFailed'),
    )
  const letGo = (row: NovelSkillRow) => {
    const failed = t('novel.settings.skills.unbindFailed')
    const perform = async () => {
      const { ok } = await quillVane.unbindSkillFromProject({ projectId, bindingId: row.binding!.id })
      return ok ? undefined : failed
    }
    return change(row, perform, failed)
  }
  return {
    groups,
    hasFailed: !groups && (skills.error ?? bindings.error) !== undefined,
    async retry() {
      await Promise.all([skills.refresh(), bindings.refresh()])
    },
    pendingKey,
    errors,
    choice,
    takeOn,
    leaveChoice: () => setWanted(undefined),
    /** A novel that follows a style already may be meant to change it. */
    toggle(row: NovelSkillRow) {
      // Bound rows come first, so a style that is followed is let go without a question.
      if (row.binding) return void letGo(row)
      if (!isStyle(row) || stylesBeside(row).length === 0) return void takeOn(row)
      // `change` would clear an earlier error, but it doesn't run before the question is answered.
      setErrors((others) => ({ ...others, [row.key]: undefined }))
      setWanted(row)
    },
  }
}
