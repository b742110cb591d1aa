import { isClaimStance } from '../../../../shared/story/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { textOf } from '../result.ts'

/** The words in which cards speak of the story record. */
export function useStoryWords() {
  const { t } = useTranslation()
  return {
    /** Nothing for what always was so. */
    chapter: (order: unknown) =>
      typeof order === 'number' ? t('dashboard.continue.chapterOrder', { order }) : undefined,
    // A word that earlier versions had stands as it is.
    stance: (stance: unknown) => (isClaimStance(stance) ? t(`assets.stance.${stance}`) : textOf(stance)),
    awareness: (awareness: unknown) => {
      if (awareness === 'aware') return t('ai.assistant.story.aware')
      return awareness === 'unknown' ? t('ai.assistant.story.unaware') : textOf(awareness)
    },
  }
}
