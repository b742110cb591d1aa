/*
 * Runs the dialog for a new novel inside a small router, against a fake bridge in place of the
 * real one. The tests follow a creation that fails halfway and is tried again, a cover that can
 * not be saved, and an idea handed to the assistant. They judge by the calls on the bridge, the
 * route reached and the state of the stores. The bridge is shared by the tests, so its call counts
 * add up from one to the next.
 */
import {
  createMemoryHistory,
  createRootRoute,
  createRoute,
  createRouter,
  RouterProvider,
} from '@tanstack/react-router'
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'

/**
 * Has to be on the global object before the application's modules load. That is also why those
 * modules are imported with await below.
 */
const api = vi.hoisted(() => {
  const novel = { id: 'tide' }
  const bridge = {
    createProject: vi.fn(async () => novel),
    updateProjectMetadata: vi.fn(async () => novel),
    updateProjectStatus: vi.fn(async () => novel),
    listChapters: async () => [],
    stageUploadedImage: async () => ({ token: 'ferry', rendererUrl: 'quillvane-media://staged/ferry.png' }),
    // Fails each time, so a novel with a chosen cover always meets the error path.
    commitProjectCover: async () => {
      throw new Error('UNKNOWN')
    },
    // Gives the daily_driver workload a model, so the dialog stays on the assistant tab until a
    // test picks the other one.
    listWorkloadModelProfiles: async () => [
      { profile: 'daily_driver', servingId: 'own', options: [{ providerId: 'own' }] },
    ],
    onModelProvidersChanged: () => () => {},
  }
  Object.assign(globalThis, { quillVane: bridge })
  return bridge
})
const { CreateNovelModal } = await import('./index.ts')
const { useAiAssistantStore } = await import('../../assistant/index.ts')
const { useAppStore } = await import('../../shell/index.ts')

afterEach(cleanup)

/** The dialog in an application that has a page for novels. */
function openDialog(onClose: () => void, onIdeaTaken?: (idea: string) => void) {
  // Keeps the idea as a real page would, so the prop follows what is typed. The dialog stays open
  // whatever onClose does, and goes only when the route changes.
  function Page() {
    const [idea, setIdea] = useState('')
    return (
      <CreateNovelModal
        isOpen
        onClose={onClose}
        idea={idea}
        onIdeaChange={setIdea}
        onIdeaTaken={onIdeaTaken}
      />
    )
  }
  // The other two routes have no component. They only give the dialog's navigation somewhere to
  // arrive.
  const root = createRootRoute()
  const routes = [
    createRoute({ getParentRoute: () => root, path: '/', component: Page }),
    createRoute({ getParentRoute: () => root, path: '/ai-assistant' }),
    createRoute({ getParentRoute: () => root, path: '/projects/$projectId' }),
  ]
  const router = createRouter({ routeTree: root.addChildren(routes), history: createMemoryHistory() })
  // The types know only the application's own router.
  render(<RouterProvider router={router as never} />)
  return router
}

test('a novel is made once, however often a later step has to be tried', async () => {
  const onClose = vi.fn()
  const router = openDialog(onClose)
  // Only the first status update fails, so the second submit can get through.
  api.updateProjectStatus.mockRejectedValueOnce(new Error('UNKNOWN'))

  fireEvent.click(await screen.findByRole('tab', { name: '自己来' }))
  const title = await screen.findByRole('textbox', { name: '书名' })
  fireEvent.change(title, { target: { value: '潮间带来信' } })
  fireEvent.submit(title)
  // Waiting for the message matters: a submit during a running creation would be ignored.
  await screen.findByText('无法创建作品，请稍后重试。')
  expect(onClose).not.toHaveBeenCalled()

  // The novel exists by now under its first title. The new title can reach it only through an
  // update, which is checked below.
  fireEvent.change(title, { target: { value: '潮间带' } })
  fireEvent.submit(title)
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  // Holds only while no earlier test creates a novel, as the count is not reset.
  expect(api.createProject).toHaveBeenCalledTimes(1)
  expect(api.updateProjectMetadata).toHaveBeenCalledWith(
    expect.objectContaining({ id: 'tide', title: '潮间带' }),
  )
  expect(router.state.location.pathname).toBe('/projects/tide')
})

test('a novel opens also when its cover can not be saved, and its author hears of that', async () => {
  const onClose = vi.fn()
  const router = openDialog(onClose)
  fireEvent.click(await screen.findByRole('tab', { name: '自己来' }))
  const title = await screen.findByRole('textbox', { name: '书名' })
  fireEvent.change(title, { target: { value: '渡口' } })
  // With no picture yet, a click on the cover chooses one at once.
  fireEvent.click(screen.getByRole('button', { name: '封面' }))
  // The form sends the token it has at the moment of submitting, so the staged picture must have
  // arrived first.
  await waitFor(() => expect(document.querySelector('img[src$="ferry.png"]')).not.toBeNull())
  fireEvent.submit(title)
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(router.state.location.pathname).toBe('/projects/tide')
  expect(useAppStore.getState().isCoverMissing).toBe(true)
})

test('an idea becomes a message that only its author sends, and is kept until the field has it', async () => {
  const onIdeaTaken = vi.fn()
  const router = openDialog(() => {}, onIdeaTaken)
  const prompt = await screen.findByRole('textbox', { name: '你的灵感' })
  fireEvent.change(prompt, { target: { value: ' 一座灯塔 ' } })
  fireEvent.click(screen.getByRole('button', { name: '交给助手' }))
  await waitFor(() => expect(router.state.location.pathname).toBe('/ai-assistant'))
  // Takes the message out of the store in place of the message field.
  const message = useAiAssistantStore.getState().consumeComposerPrefill('any')
  expect(message?.text).toBe('/create-novel 一座灯塔')
  // Reaching the assistant's page is not enough. The idea counts as taken only when the callback
  // that came with the message is called.
  expect(onIdeaTaken).not.toHaveBeenCalled()
  message?.onTaken?.()
  // As it was written: by that, its page knows whether there is another one by now.
  expect(onIdeaTaken).toHaveBeenCalledWith(' 一座灯塔 ')
})
