/*
 * Checks that a passage taken from a report is kept as composer text for the session that asks for
 * it next, although a conversation about a project was mounted when it was sent.
 */
import { expect, test } from 'vitest'
import { useAiAssistantStore } from '../../../../assistant/index.ts'
import { askAboutPassage } from './ask-about-passage.ts'

test('a passage reaches the conversation that opens beside the report, not the one of the novel before', () => {
  const { setMounted, consumeComposerPrefill } = useAiAssistantStore.getState()
  const ofNovel = { scopeType: 'project', projectId: 'tides' } as const
  setMounted({ sessionId: 'of the novel', scope: ofNovel, isDraft: false })
  askAboutPassage('The sect waits.', { id: 'r', title: 'Sects' })
  expect(consumeComposerPrefill('beside the report')).toMatchObject({ text: 'The sect waits.' })
})
