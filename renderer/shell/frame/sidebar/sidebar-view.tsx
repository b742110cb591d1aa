/*
 * Draws the sidebar as a column of two parts: one that scrolls, with the fixed destinations, the
 * recent novels and whatever the caller adds as children, and below it the update notice and the
 * account button, which stay in place. It takes novels, name and popover state from its props, and
 * reads only the translation and the current path by itself. The popover's content comes
 * ready-made as `profile`, so this view knows nothing of signing in or out.
 */
import { Link, useLocation } from '@tanstack/react-router'
import { Settings } from 'lucide-react'
import type { ReactNode } from 'react'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { Icon, Popover, Text } from '../../../kit/index.ts'
import { cn } from '../../cn.ts'
import { useTranslation } from '../../i18n/use-translation.ts'
import { BookCover } from '../../shared-ui/book-cover/book-cover.tsx'
import { indexRow } from '../../shared-ui/index-row.ts'
import { SidebarUpdate } from '../../updates/sidebar-update.tsx'
import { Avatar } from '../account/avatar.tsx'
import { PROJECT_PATH } from '../navigation/use-project-navigation.ts'
import { TOUR_TARGETS } from '../tour-targets.ts'
import { DESTINATIONS } from './destinations.ts'

interface SidebarViewProps {
  /**
   * Shown in the order given, with `id` as the key, so no project may appear twice. When empty,
   * the heading goes as well.
   */
  recentProjects: readonly ProjectRecord[]
  displayName: string
  avatarUrl?: string
  /** What opens above the author's name. */
  profile: ReactNode
  /**
   * The parent owns this state: the popover only reports a wish through `onProfileOpenChange`, and
   * nothing moves until the new value comes back.
   */
  isProfileOpen: boolean
  onProfileOpenChange: (isOpen: boolean) => void
  /** Below the novels. */
  children?: ReactNode
}

/**
 * Meant to fill the height of its container. The upper part has `min-h-0` so that it can shrink
 * below its content and scroll; without it a long list of novels would push the account button out
 * of view.
 */
export function SidebarView({
  recentProjects,
  displayName,
  avatarUrl,
  profile,
  isProfileOpen,
  onProfileOpenChange,
  children,
}: SidebarViewProps) {
  const { t } = useTranslation()
  // Selecting a boolean keeps the sidebar from rendering at each navigation: it does so only when
  // the answer changes. Deeper paths count too, so `/settings/a` marks the account button as the
  // current page.
  const isInSettings = useLocation({ select: ({ pathname }) => pathname.startsWith('/settings') })
  // Destinations other than the two exact ones stay marked on pages beneath them: `/references/a`
  // still marks `/references`. The row's icon takes its accent colour from the link's
  // `aria-current`, which is why the link carries the `group` class.
  return (
    <div className="flex h-full flex-col py-2 ps-2">
      <div className="flex min-h-0 grow flex-col overflow-y-auto">
        <ul data-tour={TOUR_TARGETS.palette}>
          {DESTINATIONS.map(({ to, labelKey, icon }) => (
            <li key={to}>
              <Link
                data-tour={to === '/ai-assistant' ? TOUR_TARGETS.assistant : undefined}
                to={to}
                // With a conversation open, its own row below is the chosen one.
                activeOptions={{ exact: to === '/' || to === '/ai-assistant' }}
                className={cn('group', indexRow)}
              >
                <Icon
                  icon={icon}
                  className="text-(--color-icon-secondary) group-aria-[current]:text-(--color-icon-accent)"
                />
                <span className="truncate">{t(labelKey)}</span>
              </Link>
            </li>
          ))}
        </ul>
        {recentProjects.length > 0 && (
          <>
            <h2 className="px-2 pt-5 pb-1 font-normal text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
              {t('nav.recentProjects')}
            </h2>
            <ul>
              {recentProjects.map(({ id, title, genre, language, coverUrl }) => (
                <li key={id}>
                  <Link to={PROJECT_PATH} params={{ projectId: id }} className={indexRow}>
                    <span aria-hidden="true">
                      <BookCover title={title} genre={genre} coverUrl={coverUrl} size="modal" />
                    </span>
                    <Text maxLines={1} lang={language} className="manuscript [font-weight:inherit]">
                      {title}
                    </Text>
                  </Link>
                </li>
              ))}
            </ul>
          </>
        )}
        {children}
        {/* What is left of the desk: here a pet lies on nothing. */}
        <div data-free-desk="" className="grow in-aria-hidden:hidden" />
      </div>
      <SidebarUpdate />
      <Popover
        label={t('nav.account')}
        content={profile}
        isOpen={isProfileOpen}
        onOpenChange={onProfileOpenChange}
        placement="above"
        alignment="start"
        width={300}
      >
        <button
          type="button"
          aria-current={isInSettings ? 'page' : undefined}
          data-tour={TOUR_TARGETS.settings}
          className={cn(indexRow, 'h-10 shrink-0')}
        >
          <Avatar url={avatarUrl} name={displayName} className="size-6 border-0" />
          <span className="grow truncate">{displayName}</span>
          <Icon icon={Settings} color="secondary" />
        </button>
      </Popover>
    </div>
  )
}
