import { FindingMarksPlugin } from '../../../../editor/index.ts'
import { useTranslation } from '../../../../shell/index.ts'
import { type ChapterIssues, useOpenFindings, useStored } from './chapter-issues.ts'
import { DecidedFinding, FindingCard } from './finding-card.tsx'

interface FindingMarksProps {
  projectId: string
  chapterId: string
  language: string
  issues: ChapterIssues
}

/** The issues of the chapter in its prose. */
export function FindingMarks({ projectId, chapterId, language, issues }: FindingMarksProps) {
  const { t } = useTranslation()
  const { value: findings } = useOpenFindings(projectId, chapterId)
  const decided = useStored(issues.decided)
  if (!findings) return null
  return (
    <FindingMarksPlugin
      findings={findings}
      labelOf={({ type }) => t(`editor.findings.type.${type}`)}
      onGoneChange={issues.gone.set}
      renderCard={(finding) => {
        const latest = decided.find(({ id }) => id === finding.id)
        return latest ? (
          <DecidedFinding finding={latest} issues={issues} language={language} />
        ) : (
          <FindingCard finding={finding} issues={issues} language={language} />
        )
      }}
    />
  )
}
