/*
 * Holds the topics from which the guide and the notes take their words, and the place each leads
 * to. The keys of TOPICS make the type of the ids, getAiQualityTopic looks a topic up by them, and
 * AI_QUALITY_GROUPS puts them in order for the dialog.
 */
import type { GuideIntent, MessageKey } from '../../shell/index.ts'

export interface AiQualityTopic {
  titleKey: MessageKey
  /** What the assistant does with it. */
  purposeKey: MessageKey
  /** Where in a novel it is written. */
  navigation: GuideIntent
}

/**
 * `satisfies` checks each entry without widening the keys to string, so AiQualityTopicId stays a
 * union of these names.
 */
const TOPICS = {
  rules: {
    titleKey: 'novel.settings.nav.rules',
    purposeKey: 'aiQuality.rules',
    navigation: { kind: 'settings', section: 'rules' },
  },
  skills: {
    titleKey: 'novel.settings.nav.skills',
    purposeKey: 'aiQuality.skills',
    navigation: { kind: 'settings', section: 'skills' },
  },
  assets: {
    titleKey: 'novel.destination.referenceLibrary',
    purposeKey: 'aiQuality.assets',
    navigation: { kind: 'reference_library' },
  },
  outline: {
    titleKey: 'novel.destination.outline',
    purposeKey: 'aiQuality.outline',
    navigation: { kind: 'outline', view: 'volume_outline' },
  },
  foreshadow: {
    titleKey: 'novel.outline.foreshadowing',
    purposeKey: 'aiQuality.foreshadow',
    navigation: { kind: 'outline', view: 'foreshadow' },
  },
} as const satisfies Record<string, AiQualityTopic>

export type AiQualityTopicId = keyof typeof TOPICS

/** What makes the assistant write better. */
export const getAiQualityTopic = (id: AiQualityTopicId): AiQualityTopic => TOPICS[id]

/**
 * A new topic must be listed here too before the guide shows it; the compiler doesn't ask for
 * that.
 */
export const AI_QUALITY_GROUPS: readonly { titleKey: MessageKey; topics: readonly AiQualityTopicId[] }[] = [
  { titleKey: 'tour.aiQuality.group.manner', topics: ['rules', 'skills'] },
  { titleKey: 'tour.aiQuality.group.story', topics: ['assets', 'outline', 'foreshadow'] },
]
