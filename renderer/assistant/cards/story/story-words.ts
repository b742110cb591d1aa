import { isClaimStance } from '../../../../shared/story/index.ts'
import { useTranslation } from '../../../shell/index.ts'

/** The words in which cards speak of the story record. */
export function useStoryWords() {
  const { t } = useTranslation()
  return {
    /** Nothing for what always was so. */
    chapter: (order: unknown) =>
      typeof order === 'number' ? t('dashboard.continue.chapterOrder', { order }) : undefined,
    stance: (stance: unknown) => (isClaimStance(stance) ? t(`assets.stance.${stance}`) : undefined),
    awareness: (awareness: unknown) =>
      t(awareness === 'aware' ? 'ai.assistant.story.aware' : 'ai.assistant.story.unaware'),
  }
}
