/*
 * Renders the picker alone with mocked callbacks and checks which picture it shows, what a click
 * on it does, and that the full view closes in time. The small helpers look the page up anew at
 * each call, so they stay right after a rerender.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { StagedImage } from '../../../../shared/media/index.ts'
import { ImagePickerPreview, type ImagePickerPreviewProps } from './image-picker-preview.tsx'

afterEach(cleanup)

const staged = { rendererUrl: 'quillvane-media://staged/new.png' } as StagedImage
/**
 * Both mocks are shared and no test here resets them. The counts for choosing hold because the
 * first test never chooses a picture.
 */
const choose = vi.fn(async () => {})
const clear = vi.fn(async () => {})

const picker = (props: Partial<ImagePickerPreviewProps>) => (
  <ImagePickerPreview label="封面" onChooseUpload={choose} onClear={clear} {...props} />
)
const shown = () => document.querySelector('img')?.getAttribute('src')
const fullView = () => screen.queryByRole('dialog', { name: '封面' })
const preview = () => screen.getByRole('button', { name: '封面' })

test('a picture that was just chosen hides the saved one until it is dropped', () => {
  const persistedUrl = 'quillvane-media://project/tide/covers/old.png'
  const { rerender } = render(picker({ value: staged, persistedUrl }))
  expect(shown()).toBe(staged.rendererUrl)
  // Null and undefined both fall through to the saved address, as only a staged picture comes
  // first.
  rerender(picker({ value: null, persistedUrl }))
  expect(shown()).toBe(persistedUrl)
  fireEvent.click(screen.getByRole('button', { name: '移除图片' }))
  expect(clear).toHaveBeenCalledOnce()
  rerender(picker({}))
  expect(screen.queryByRole('button', { name: '移除图片' })).toBeNull()
})

test('without a picture a click on an identity chooses one, unless it is disabled', () => {
  const { rerender } = render(picker({ variant: 'identity', disabled: true }))
  fireEvent.click(preview())
  expect(choose).not.toHaveBeenCalled()
  rerender(picker({ variant: 'identity' }))
  fireEvent.click(preview())
  expect(choose).toHaveBeenCalledOnce()
  expect(fullView()).toBeNull()
})

test('the full view is gone before another picture is chosen from it', () => {
  render(picker({ variant: 'compact', value: staged }))
  fireEvent.click(preview())
  expect(fullView()).not.toBeNull()
  let wasOpen: boolean | undefined
  choose.mockImplementationOnce(async () => {
    // The click handler calls this before React has rendered the closed state. Giving up one turn
    // lets that render happen before the look at the page.
    await Promise.resolve()
    wasOpen = fullView() !== null
  })
  fireEvent.click(screen.getByRole('button', { name: '选择图片' }))
  // It starts undefined, so this passes only once the mock has run and found no dialog.
  return waitFor(() => expect(wasOpen).toBe(false))
})
