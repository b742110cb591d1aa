import { createContext, type ReactNode, useContext } from 'react'
import type { ProjectLanguage } from '../../../shared/novel/index.ts'
import { quillVane, useLength, useRead, useTranslation } from '../../shell/index.ts'

const NovelLanguageContext = createContext<string | undefined>(undefined)

/** For the cards of a conversation: its author's words are set and read aloud in the language of their novel. */
export function NovelLanguage({ projectId, children }: { projectId?: string; children: ReactNode }) {
  const { value } = useRead(
    `novel-language:${projectId}`,
    async () => (await quillVane.getProject({ id: projectId! }))?.language ?? null,
    { shows: ['novels'], projectId, isEnabled: projectId !== undefined },
  )
  return <NovelLanguageContext value={value ?? undefined}>{children}</NovelLanguageContext>
}

export const useNovelLanguage = () => useContext(NovelLanguageContext)

/** How long a text of the novel is, in the measure of its language; outside of novels, in that of the author's own. */
export function useNovelLength(): (count: number) => string {
  const { lang } = useTranslation()
  const novelLanguage = useNovelLanguage() as ProjectLanguage | undefined
  const length = useLength()
  return (count) => length(count, novelLanguage ?? lang)
}
