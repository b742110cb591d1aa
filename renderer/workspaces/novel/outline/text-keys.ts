import { unsavedKeys } from '../../../shell/index.ts'

const PREFIX = 'quillVane_outline:'

/** Under these the texts of the plan are kept until they are saved. */
export const volumeTextKey = (volumeId: string) => `${PREFIX}${volumeId}`
export const chapterTextKeys = (chapterId: string) => ({
  title: `${PREFIX}${chapterId}:title`,
  outlineSummary: `${PREFIX}${chapterId}:summary`,
})

/** The ids of the chapters and volumes that have such a text. */
export const idsWithUnsavedText = (): ReadonlySet<string> =>
  new Set(unsavedKeys(PREFIX).map((key) => key.slice(PREFIX.length).split(':')[0]!))
