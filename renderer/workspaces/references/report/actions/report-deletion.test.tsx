/*
 * Runs the deletion against a stubbed bridge whose delete call rejects in both cases. What tells
 * them apart is the read that follows: null means that the report is gone, an object that it still
 * stands.
 */
import { cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { loadAssistantTexts, loadLanguage, selectAccountStorage } from '../../../../shell/index.ts'
import { ReportDeletion } from './report-deletion.tsx'

/**
 * Hoisted, since `vi.mock` is lifted above the imports and its factory would otherwise reach for a
 * constant that has no value yet.
 */
const api = vi.hoisted(() => ({
  keepUnsavedTexts: async () => {},
  onDataChanged: () => () => {},
  deleteDeconstructionReport: vi.fn(() => Promise.reject(new Error('Its run is still stopping.'))),
  getDeconstructionReport: vi.fn<() => Promise<object | null>>(),
}))
vi.mock('../../../../shell/quill-vane.ts', () => ({ quillVane: api }))
beforeEach(async () => {
  selectAccountStorage('mei')
  localStorage.setItem('quillVane_language', 'en-US')
  await loadLanguage('en-US')
  await loadAssistantTexts()
})
afterEach(cleanup)

test.each([
  ['gone all the same', null],
  ['still there', {}],
])('a report whose run has not ended in time is %s, and its author hears that', async (_, report) => {
  api.getDeconstructionReport.mockResolvedValue(report)
  const onDeleted = vi.fn()
  render(<ReportDeletion reading={{ reportId: 'r', notes: [] }} onDeleted={onDeleted} />)
  fireEvent.click(screen.getByRole('button', { name: 'Delete' }))
  // The button that opens the dialog bears the same name as the one that confirms, so the search
  // is kept within the dialog.
  fireEvent.click(within(await screen.findByRole('alertdialog')).getByRole('button', { name: 'Delete' }))
  if (report === null) await waitFor(() => expect(onDeleted).toHaveBeenCalled())
  else await screen.findAllByText('Unable to delete. Please try again.')
  expect(onDeleted).toHaveBeenCalledTimes(report === null ? 1 : 0)
})
