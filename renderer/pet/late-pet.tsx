import { lateView, loadAssistantTexts } from '../shell/index.ts'

/** Nothing of it loads before the author has switched the pet on. */
export const ConnectedPet = lateView(async () => {
  const [{ ConnectedPet: View }] = await Promise.all([
    import('./view/connected-pet.tsx'),
    loadAssistantTexts(),
  ])
  return View
})
