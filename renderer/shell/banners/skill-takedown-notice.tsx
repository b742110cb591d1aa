/*
 * Brings takedowns from the main process to the screen in two halves that meet in the app store:
 * the hook hands each pushed takedown to the store, and the card shows the one it is given until
 * it is dismissed there.
 */
import { useEffect } from 'react'
import type { SkillLabel, SkillTakedown } from '../../../shared/skills/index.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { quillVane } from '../quill-vane.ts'
import { useAppStore } from '../stores/app-store.ts'
import { NoticeCard } from './notice-card.tsx'

export function useSkillTakedowns(): void {
  // The function that ends the subscription is returned as the effect's cleanup, so a second mount
  // doesn't leave two listeners.
  useEffect(() => quillVane.onSkillTakedownApplied(useAppStore.getState().notifySkillTakedown), [])
}

/** What the marketplace, or the authors of skills there, have withdrawn from this author. */
export function SkillTakedownNotice({ takedown }: { takedown: SkillTakedown }) {
  const { t, lang } = useTranslation()
  const dismiss = useAppStore((app) => app.dismissSkillTakedown)
  const { quarantined, detached, released } = takedown
  const list = new Intl.ListFormat(lang)
  // A skill with an empty display name goes by its `name`. In English, two skills read as "Pace
  // and Plot".
  const namesOf = (skills: readonly SkillLabel[]) =>
    list.format(skills.map(({ displayName, name }) => displayName || name))
  return (
    <NoticeCard
      isWarning={quarantined.length > 0}
      onClose={dismiss}
      className="max-w-140 shadow-(--shadow-med)"
    >
      {quarantined.length > 0 && (
        <p>{t('settings.skills.takedown.quarantinedNotice', { names: namesOf(quarantined) })}</p>
      )}
      {detached.length > 0 && (
        <p>{t('settings.skills.takedown.detachedNotice', { names: namesOf(detached) })}</p>
      )}
      {released.length > 0 && (
        <p>{t('settings.skills.takedown.releasedNotice', { names: namesOf(released) })}</p>
      )}
    </NoticeCard>
  )
}
