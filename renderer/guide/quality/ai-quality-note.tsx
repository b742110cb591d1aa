import { Text } from '../../kit/index.ts'
import { useTranslation } from '../../shell/index.ts'
import { type AiQualityTopicId, getAiQualityTopic } from './topics.ts'

/** Says what the assistant does with that which stands below. */
export function AiQualityNote({ topicId, className }: { topicId: AiQualityTopicId; className?: string }) {
  const { t } = useTranslation()
  return (
    <Text type="supporting" as="p" data-ai-quality-topic={topicId} className={className}>
      {t(getAiQualityTopic(topicId).purposeKey)}
    </Text>
  )
}
