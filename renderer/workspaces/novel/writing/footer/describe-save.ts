import type { Saving } from '../../../../editor/index.ts'
import type { Language, StatusTone, Translate } from '../../../../shell/index.ts'

const ADVICE = {
  full: 'editor.footer.diskFull',
  'read-only': 'editor.footer.diskReadOnly',
  damaged: 'editor.footer.dataDamaged',
} as const

/** "Saved" means that the disk has it. */
export function describeSave(
  {
    saveState,
    recoveryRequired,
    storageTrouble,
    lastLocalSaveAt,
  }: Pick<Saving, 'saveState' | 'recoveryRequired' | 'storageTrouble' | 'lastLocalSaveAt'>,
  t: Translate,
  lang: Language,
): { tone: StatusTone; text: string } {
  if (saveState === 'saving') return { tone: 'working', text: t('editor.footer.saving') }
  if (saveState === 'error') {
    const known = storageTrouble
      ? ADVICE[storageTrouble]
      : recoveryRequired && 'editor.footer.recoveryRequired'
    const error = known ? t(known) : ''
    return { tone: 'error', text: t('editor.footer.saveFailed', { error }).trim() }
  }
  if (saveState === 'overdue') return { tone: 'warning', text: t('editor.footer.localNotSaved') }
  if (saveState === 'dirty' || lastLocalSaveAt === null) {
    return { tone: 'neutral', text: t('editor.footer.localNotSaved') }
  }
  const time = new Date(lastLocalSaveAt).toLocaleTimeString(lang, {
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  })
  return { tone: 'success', text: t('editor.footer.localSavedAt', { time }) }
}
