import type { DesktopHost } from '../../desktop/index.ts'
import { authorLanguage, type Loss } from '../runtime/index.ts'
import { TEXTS } from '../texts/index.ts'

/** "deleted": while the program ran, and it is there again. "unsaved": it could not be written again. */
type Trouble = Loss | 'damage' | 'deleted' | 'unsaved'

/** Tells the author what is missing and where the files lie as they were found, if they do. Resolves when they have read it. */
export async function tellOfLoss(host: DesktopHost, loss: Trouble, folder?: string): Promise<void> {
  const texts = TEXTS[authorLanguage(host.locale)].dataLoss
  const { message, detail } = texts[loss]
  const answer = await host.showMessage(
    {
      kind: 'warning',
      message,
      detail: folder ? `${detail}\n\n${texts.kept}\n${folder}` : detail,
      buttons: folder ? [texts.understood, texts.show] : [texts.understood],
    },
    host.windows[0],
  )
  if (folder && answer === 1) await host.openOutside(folder)
}
