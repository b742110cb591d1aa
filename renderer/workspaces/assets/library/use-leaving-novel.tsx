/*
 * Detaches assets from a novel one by one, drops the successful ones from the list and keeps the
 * outcome as a notice for the caller to place.
 */
import { type ReactNode, useState } from 'react'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { quillVane, requireSignedInAccount, StatusMessage, useTranslation } from '../../../shell/index.ts'

/** Takes assets out of the open novel. They stay in the library of all novels. */
export function useLeavingNovel(
  project: ProjectRecord | undefined,
  drop: (ids: ReadonlySet<string>) => void,
): {
  /**
   * Does nothing without a project or a signed-in account, and an earlier notice then stays.
   */
  leave: (ids: ReadonlySet<string>) => Promise<void>
  /** Says where to find assets that have left by another way. */
  tell: (left: number) => void
  notice: ReactNode
} {
  const { t } = useTranslation()
  const [outcome, setOutcome] = useState<{ left: number; failed: number }>()

  const leave = async (ids: ReadonlySet<string>) => {
    if (!project || !requireSignedInAccount()) return
    const left = new Set<string>()
    // One request at a time. A failure is swallowed so that the rest still get their turn: of
    // three ids with one refused, two are dropped and the notice reports one failure.
    for (const id of ids) {
      await quillVane.updateAsset({ id, leaveProjectId: project.id }).then(
        () => left.add(id),
        () => {},
      )
    }
    drop(left)
    setOutcome({ left: left.size, failed: ids.size - left.size })
  }
  return {
    leave,
    tell: (left) => setOutcome({ left, failed: 0 }),
    notice: outcome && (
      <StatusMessage tone={outcome.failed > 0 ? 'error' : 'success'} className="py-2">
        {outcome.failed > 0
          ? t('assets.batch.removeFailed', { count: outcome.failed })
          : t('assets.batch.removed', { count: outcome.left })}
      </StatusMessage>
    ),
  }
}
