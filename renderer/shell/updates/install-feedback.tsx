/*
 * Turns the last answer to an install, which the update store keeps, into a message. A failure
 * becomes one line, with wording of its own where saving failed. An install that was held up lists
 * the kinds of work still running, and gives a button for each piece that can be opened. Such a
 * button first tells the surrounding view to close and then goes to the work.
 */
import { useNavigate } from '@tanstack/react-router'
import type { BlockingWork } from '../../../shared/updates/index.ts'
import { Button } from '../../kit/index.ts'
import { RESET_BUSY_COPY_KEYS } from '../device/active-work.ts'
import { useProjectNavigation } from '../frame/navigation/use-project-navigation.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { StatusMessage } from '../shared-ui/states/status-message.tsx'
import { useUpdateStore } from './update-store.ts'

/** The assistant's page. As plain text, because that route belongs to a subject after this one. */
const ASSISTANT_PATH: string = '/ai-assistant'

/** Why the update was not installed, with the way to what is still running. */
export function UpdateInstallFeedback({ onLeave }: { onLeave?: () => void }) {
  const { t } = useTranslation()
  const result = useUpdateStore(({ installResult }) => installResult)
  const navigate = useNavigate()
  const { openProject } = useProjectNavigation()
  // The store sets the result to null as each install begins, so the message of the attempt before
  // goes away by itself.
  if (!result || result.status === 'installing') return null
  if (result.status === 'failed') {
    return (
      <StatusMessage tone="error">
        {t(result.code === 'SAVE_FAILED' ? 'updates.installUnsaved' : 'updates.installFailed')}
      </StatusMessage>
    )
  }
  // A session is reached by its address, with the id encoded for the query. Other work opens as a
  // chapter of its project.
  const open = (work: BlockingWork) => {
    onLeave?.()
    if (work.kind === 'session')
      void navigate({ href: `${ASSISTANT_PATH}?session=${encodeURIComponent(work.sessionId)}` })
    else openProject({ projectId: work.projectId, destination: 'writing', chapterId: work.chapterId })
  }
  return (
    <div className="flex flex-col gap-1">
      <StatusMessage tone="warning">
        {t('updates.installBlocked')}
        {result.activeKinds.map((kind) => (
          <span key={kind} className="block">
            {t(RESET_BUSY_COPY_KEYS[kind])}
          </span>
        ))}
      </StatusMessage>
      {result.targets.length > 0 && (
        <div className="flex flex-wrap gap-1 ps-3">
          {result.targets.map((work, index) => (
            <Button
              key={JSON.stringify(work)}
              variant="ghost"
              size="sm"
              label={t('updates.openBlockingWork', { count: index + 1 })}
              onClick={() => open(work)}
            />
          ))}
        </div>
      )}
    </div>
  )
}
