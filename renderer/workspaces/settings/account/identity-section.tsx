/*
 * Shows the avatar, name, email and first day of the user in the auth store, or nothing without a
 * user.
 */
import { Heading } from '../../../kit/index.ts'
import { Avatar, useAuthStore, useTranslation } from '../../../shell/index.ts'

/** Who is signed in. */
export function AccountIdentitySection() {
  const { t, lang } = useTranslation()
  const user = useAuthStore((auth) => auth.user)
  if (!user) return null
  // `createdAt` counts in seconds, hence the factor 1000 for the date below; 0 leaves that line
  // out.
  const { email, avatarUrl, createdAt } = user
  // A name of mere spaces counts as none: then the part of the email before the @ is used, and a
  // dash if that is empty too.
  const name = user.displayName.trim() || email.split('@')[0] || '-'
  return (
    <div className="flex items-center gap-4">
      <Avatar url={avatarUrl} name={name} className="size-16 text-[24px]" />
      <div className="min-w-0 wrap-anywhere">
        <Heading level={2} accessibilityLevel={3}>
          {name}
        </Heading>
        <p className="text-(--color-text-secondary)">{email || '-'}</p>
        {createdAt > 0 && (
          <p className="text-sm leading-5 text-(--color-text-secondary)">
            {`${t('settings.account.memberSince')} · ${new Intl.DateTimeFormat(lang, { dateStyle: 'long' }).format(createdAt * 1000)}`}
          </p>
        )}
      </div>
    </div>
  )
}
