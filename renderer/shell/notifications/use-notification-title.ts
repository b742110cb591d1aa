import { useCallback } from 'react'
import type { DisplayedNotification, NotificationKind } from '../../../shared/notifications/requests.ts'
import type { Language } from '../i18n/languages.ts'
import { useTranslation } from '../i18n/use-translation.ts'

/** What a notification is called: the author's own title of its subject, where there is one. */
export function useNotificationTitle(): (notification: DisplayedNotification) => string {
  const { t } = useTranslation()
  return useCallback(
    ({ kind, target, display }) => {
      const kindName = t(`notifications.kind.${kind}`)
      const subject = display.subject ?? (target ? t(`notifications.subject.${target.kind}`) : kindName)
      return isAboutProgram(kind) ? `${kindName} · ${subject}` : subject
    },
    [t],
  )
}

/** Its subject is a version, which says nothing without the name of the kind. */
export function isAboutProgram(kind: NotificationKind): boolean {
  return kind === 'release-notes' || kind === 'update'
}

/** Whether the author gave this title: the name of a chapter or a novel. */
export function isAuthorsTitle({ target, display }: DisplayedNotification): boolean {
  return display.subject !== null && (target?.kind === 'chapter' || target?.kind === 'batch')
}

export function formatNotificationTime(time: number, language: Language): string {
  return new Intl.DateTimeFormat(language, {
    month: 'short',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  }).format(time)
}
