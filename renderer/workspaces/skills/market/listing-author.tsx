import { Badge } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'

interface ListingAuthorProps {
  isOfficial: boolean
  /** Missing for those who don't show their name. */
  name: string | undefined
}

/** Who has written a skill of the marketplace. */
export function ListingAuthor({ isOfficial, name }: ListingAuthorProps) {
  const { t } = useTranslation()
  if (isOfficial) return <Badge label={t('settings.skills.market.official')} />
  return <span>{name || t('settings.skills.market.anonymous')}</span>
}
