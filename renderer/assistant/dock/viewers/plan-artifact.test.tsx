/*
 * Checks which plan a tab shows when it names a batch but no call. The mocked quillVane returns a
 * plan of the batch `later` as the active one, while the tab was opened for `earlier`. The
 * registry holds no turns of its own, so the plan can come only from the active one.
 */
import { render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { loadAssistantTexts } from '../../../shell/index.ts'
import { type AgentRunRegistry, AgentRunRegistryContext, NO_SESSION_SNAPSHOT } from '../../runs/index.ts'
import { PlanArtifact } from './plan-artifact.tsx'

const chapter = { chapterId: 'c', orderIndex: 2, title: 'Flood', status: 'pending', goal: 'She leaves.' }
const lists = { beats: [], forbiddenReveals: [], risks: [], requiredAssets: [], advancesPlotlines: [] }
const later = {
  sessionId: 's',
  batchId: 'later',
  masterArc: null,
  selectedDirection: '',
  chapters: [{ ...chapter, ...lists, coreConflict: '', emotionalShift: '' }],
}
// The subscriptions never fire. They return a function that does nothing, to be called when a
// component unsubscribes.
vi.mock('../../../shell/quill-vane.ts', () => ({
  quillVane: {
    getActivePlan: async () => later,
    onActivePlanChanged: () => () => {},
    onDataChanged: () => () => {},
    listAiAssistantRunSummaries: async () => [],
    onAiAssistantRunSummariesChanged: () => () => {},
  },
}))

test('the tab of the writing plan shows the one that holds now, whichever it was opened for', async () => {
  await loadAssistantTexts()
  // Only these three members are given, hence the cast through unknown.
  const registry = {
    subscribe: () => () => {},
    ensureSession: async () => {},
    getSnapshot: () => NO_SESSION_SNAPSHOT,
  } as unknown as AgentRunRegistry
  render(
    <AgentRunRegistryContext value={registry}>
      <PlanArtifact
        artifact={{ kind: 'plan', id: 'earlier', batchId: 'earlier' }}
        sessionId="s"
        onClose={() => {}}
      />
    </AgentRunRegistryContext>,
  )
  // The title `Flood` occurs only in the plan of the batch `later`, so finding it shows that the
  // differing batch id didn't stand in the way.
  expect(await screen.findByText('Flood')).toBeDefined()
})
