import type { Page } from 'playwright-core'

/** Opens a novel where it is written, whatever page it begins with. */
export const openWritingRoom = (page: Page, novel = 'Tides'): Promise<void> =>
  page.getByRole('link', { name: novel }).click()
