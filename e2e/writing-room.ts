import type { Page } from 'playwright-core'

/** Opens a novel where it is written, whichever of its rooms it would begin with. */
export async function openWritingRoom(page: Page, novel = 'Tides'): Promise<void> {
  const link = page.getByRole('link', { name: novel })
  await link.waitFor() // a page that has just loaded gets no answers yet
  await page.evaluate(`quillVane.listProjects().then((novels) =>
    Promise.all(novels.filter(({ title }) => title.includes(${JSON.stringify(novel)})).map(({ id: projectId }) =>
      quillVane.updateProjectOpenState({ projectId, lastDestination: 'writing' }))))`)
  await link.click()
  // Until the novel is there, the assistant beside the page speaks of none.
  await link.waitFor({ state: 'hidden' })
}
