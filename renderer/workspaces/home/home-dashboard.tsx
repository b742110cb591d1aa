/*
 * Chooses what the home page shows from one read of its snapshot. Without a snapshot that is the
 * skeleton or an error with a retry, and without novels it is the invitation. Otherwise the novel
 * to continue stands beside the writing progress, with the shelf of all novels below. One clock
 * value is handed to these three, so their times are reckoned from the same moment.
 */
import type { HomeDashboardSnapshot } from '../../../shared/novel/index.ts'
import {
  CloudSyncCard,
  type CloudSyncNudge,
  ErrorState,
  lateView,
  type Read,
  useClock,
  useTranslation,
} from '../../shell/index.ts'
import { ContinueCard } from './continue/continue-card.tsx'
import { WritingProgress } from './goal/writing-progress.tsx'
import type { HomeDraft } from './home-drafts.ts'
import { HomeSkeleton } from './home-skeleton.tsx'
import { Invitation } from './invitation/invitation.tsx'
import { Bookshelf } from './shelf/bookshelf.tsx'

/** The shelf doesn't wait for it. */
const AssistantLauncher = lateView(
  async () => (await import('./conversation/assistant-launcher.tsx')).AssistantLauncher,
)

interface HomeDashboardProps {
  home: Read<HomeDashboardSnapshot>
  nudge: CloudSyncNudge
  /**
   * Only the invitation uses it. Once there is a novel, the draft is not shown on this page.
   */
  idea: HomeDraft
  onCreateProjectClick: () => void
  onImportProjectClick: () => void
  onSampleProjectClick: () => void
}

export function HomeDashboard({
  home,
  nudge,
  idea,
  onCreateProjectClick,
  onImportProjectClick,
  onSampleProjectClick,
}: HomeDashboardProps) {
  const { t } = useTranslation()
  const { value: snapshot, error, refresh } = home
  // It stands above the early returns because hooks must run in the same order on every render.
  const now = useClock()

  // The error counts only while there is no snapshot, so a failed refresh doesn't take away a page
  // that is already there.
  if (!snapshot) {
    if (!error) return <HomeSkeleton />
    return (
      <div className="flex min-h-full items-center justify-center p-8">
        <ErrorState retry={refresh}>{t('dashboard.loadFailed')}</ErrorState>
      </div>
    )
  }
  const { projects, stats } = snapshot
  // The novel that was opened last, unless the author is done with it.
  const current = projects.find(({ status }) => status !== 'finished' && status !== 'archived') ?? projects[0]
  // Only an empty list gets here. If every novel is finished or archived, the first in the list is
  // still the current one.
  if (!current) {
    return (
      <Invitation
        nudge={nudge}
        idea={idea}
        onCreateProjectClick={onCreateProjectClick}
        onImportProjectClick={onImportProjectClick}
        onSampleProjectClick={onSampleProjectClick}
      />
    )
  }
  return (
    <div className="@container mx-auto w-full max-w-308 px-8 pt-17 pb-24">
      <div className="grid grid-cols-[minmax(0,1fr)_298px] gap-18 @max-[1000px]:gap-12 @max-[800px]:grid-cols-1">
        <ContinueCard project={current} now={now} />
        <WritingProgress streakDays={stats.consecutiveWritingDays} now={now} />
      </div>
      <CloudSyncCard nudge={nudge} className="mt-10" />
      <Bookshelf
        projects={projects}
        now={now}
        onCreateProjectClick={onCreateProjectClick}
        onImportProjectClick={onImportProjectClick}
      />
      <AssistantLauncher />
    </div>
  )
}
