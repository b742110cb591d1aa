/*
 * Marks the chapter's issues in the editor and supplies the card for a marked place. The plugin
 * reports which findings have lost their words; `followWords` stores that set in `issues.gone`,
 * where the cards read it, and reopens resolved issues whose words have returned.
 */
import { FindingMarksPlugin } from '../../../../editor/index.ts'
import { useTranslation } from '../../../../shell/index.ts'
import { type ChapterIssues, useDecision, useOpenFindings, useStored } from './chapter-issues.ts'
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
  const { run: decide } = useDecision(issues)
  /** Whoever takes a rewrite back has the issue again. */
  const followWords = (gone: ReadonlySet<string>) => {
    // Read before the new set is stored, since the comparison needs both. A resolved issue that
    // was in the old set and is missing from the new one has its words again and goes back to
    // `open`.
    const before = issues.gone.getSnapshot()
    issues.gone.set(gone)
    for (const finding of decided)
      if (finding.status === 'resolved' && before.has(finding.id) && !gone.has(finding.id))
        void decide(finding, 'open')
  }
  if (!findings) return null
  return (
    <FindingMarksPlugin
      findings={findings}
      decided={decided}
      labelOf={({ type }) => t(`editor.findings.type.${type}`)}
      onGoneChange={followWords}
      renderCard={(finding, place) => {
        // A decision in the shared store wins over the list that was read, and the copy from the
        // store is passed on because it carries the new status.
        const latest = decided.find(({ id }) => id === finding.id)
        return latest ? (
          <DecidedFinding finding={latest} issues={issues} language={language} />
        ) : (
          <FindingCard finding={finding} issues={issues} language={language} place={place} />
        )
      }}
    />
  )
}
