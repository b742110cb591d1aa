/*
 * Drives the plotline dialog against a mocked `quillVane` that holds one stored plotline and the
 * ids of those deleted. One test deletes: the confirm button has to stay without effect until the
 * list of effects could be read. The other saves over a plotline that moved on meanwhile, once in
 * another field and once in the same one. Both work on the hoisted `story` object, so the order of
 * assignments to it decides what the dialog meets.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import type { Plotline, UpdatePlotlineInput } from '../../../../../shared/story/index.ts'
import { loadLanguage, selectAccountStorage } from '../../../../shell/index.ts'
import { PlotlineDialog } from './plotline-dialog.tsx'

/**
 * Hoisted because `vi.mock` is lifted above the imports, and its factory needs this object by
 * then.
 */
const story = vi.hoisted(() => ({ isReadable: false, deleted: [] as string[], stored: {} as Plotline }))
vi.mock('../../../../shell/quill-vane.ts', () => ({
  quillVane: {
    onDataChanged: () => () => {},
    keepUnsavedTexts: async () => {},
    getPlotlineTimeline: async () => {
      if (!story.isReadable) throw new Error('UNKNOWN')
      // One effect with two promises, which the deletion note has to show as 1 and 2.
      return [{ opensPromises: [{}, {}] }]
    },
    updatePlotline: async ({ expectedVersion: version, ...changes }: UpdatePlotlineInput) => {
      // A stale version changes nothing and hands back what is stored, so the caller can compare
      // and try again.
      if (version !== story.stored.version) return { status: 'conflict', current: story.stored }
      story.stored = { ...story.stored, ...changes, version: version + 1 } as Plotline
      return { status: 'applied', plotline: story.stored }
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
  // The effects have not been read yet, so the button is disabled and this click must delete
  // nothing.
  fireEvent.click(confirm)
  expect(story.deleted).toEqual([])
  story.isReadable = true
  fireEvent.click(retry)
  await screen.findByText(/1.*2/)
  fireEvent.click(confirm)
  await expect.poll(() => onClose).toHaveBeenCalled()
  expect(story.deleted).toEqual(['feud'])
})

test('a plotline keeps what others have changed in it, and a name of theirs is shown before it is replaced', async () => {
  selectAccountStorage('lin')
  const onClose = vi.fn()
  const opened = { id: 'feud', projectId: 'tides', name: 'The feud', version: 1 } as Plotline
  const name = () => screen.getByRole('textbox', { name: 'Name' })
  const save = () => fireEvent.click(screen.getByRole('button', { name: 'Save' }))
  const { unmount } = render(<PlotlineDialog projectId="tides" plotline={opened} onClose={onClose} />)
  // The dialog still knows version 1. Its first try is refused, but the stored name is untouched,
  // so it tries again with version 2 and the summary survives.
  story.stored = { ...opened, intentSummary: 'Two houses fall.', version: 2 }
  fireEvent.change(name(), { target: { value: 'The war' } })
  save()
  await expect.poll(() => onClose).toHaveBeenCalledOnce()
  expect(story.stored).toMatchObject({ name: 'The war', intentSummary: 'Two houses fall.' })
  unmount()

  render(<PlotlineDialog projectId="tides" plotline={story.stored} onClose={onClose} />)
  // Now the name itself differs from the one the dialog was opened with, so the save must stop and
  // show it.
  story.stored = { ...story.stored, name: 'The peace', version: 4 }
  fireEvent.change(name(), { target: { value: 'The truce' } })
  save()
  await screen.findByText(/elsewhere: The peace/)
  expect(story.stored.name).toBe('The peace')
  save()
  await expect.poll(() => onClose).toHaveBeenCalledTimes(2)
  expect(story.stored.name).toBe('The truce')
})
