import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import type { Plotline } from '../../../../../shared/story/index.ts'
import { loadLanguage, selectAccountStorage } from '../../../../shell/index.ts'
import { PlotlineDialog } from './plotline-dialog.tsx'

const story = vi.hoisted(() => ({ isReadable: false, deleted: [] as string[] }))
vi.mock('../../../../shell/quill-vane.ts', () => ({
  quillVane: {
    onDataChanged: () => () => {},
    keepUnsavedTexts: async () => {},
    getPlotlineTimeline: async () => {
      if (!story.isReadable) throw new Error('UNKNOWN')
      return [{ opensPromises: [{}, {}] }]
    },
    deletePlotline: async ({ plotlineId }: { plotlineId: string }) => {
      story.deleted.push(plotlineId)
      return { status: 'applied' }
    },
  },
}))
beforeAll(() => loadLanguage('en-US'))
afterEach(cleanup)

test('a plotline goes only after its author has heard what goes along, however often that has to be read', async () => {
  selectAccountStorage('lin')
  const onClose = vi.fn()
  const plotline = { id: 'feud', projectId: 'tides', name: 'The feud', version: 1 } as Plotline
  render(<PlotlineDialog projectId="tides" plotline={plotline} onClose={onClose} />)
  fireEvent.click(screen.getByRole('button', { name: 'Delete' }))
  const confirm = await screen.findByRole('button', { name: 'Delete plotline' })
  const retry = await screen.findByRole('button', { name: 'Retry' })
  fireEvent.click(confirm)
  expect(story.deleted).toEqual([])
  story.isReadable = true
  fireEvent.click(retry)
  await screen.findByText(/1.*2/)
  fireEvent.click(confirm)
  await expect.poll(() => onClose).toHaveBeenCalled()
  expect(story.deleted).toEqual(['feud'])
})
