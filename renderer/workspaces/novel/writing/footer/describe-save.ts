import type { ChapterDurability } from '../../../../editor/index.ts'
import type { Language, StatusTone, Translate } from '../../../../shell/index.ts'

/** "Saved" means that the disk has it. */
export function describeSave(
  {
    saveState,
    recoveryRequired,
    lastLocalSaveAt,
  }: Pick<ChapterDurability, 'saveState' | 'recoveryRequired' | 'lastLocalSaveAt'>,
  t: Translate,
  lang: Language,
): { tone: StatusTone; text: string } {
  if (saveState === 'saving') return { tone: 'working', text: t('editor.footer.saving') }
  if (saveState === 'error') {
    const error = recoveryRequired ? t('editor.footer.recoveryRequired') : ''
    return { tone: 'error', text: t('editor.footer.saveFailed', { error }).trim() }
  }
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
