import type { MessageKey } from '../i18n/translate.ts'

/** What stops an author's writing is told at once, whatever else is open. */
const PRIORITIES = ['writing', 'blocking', 'action', 'info'] as const

export interface RootBannerEvent {
  id: 'sync' | 'skill-takedown' | 'chapter-closure' | 'missing-cover' | 'reset-notice'
  priority: (typeof PRIORITIES)[number]
  /** Its name, while it is collapsed. */
  labelKey: MessageKey
}
type Id = RootBannerEvent['id']

/** What the author has done with the banners, and in which order they came. */
export interface BannerChoices {
  order: readonly Id[]
  collapsed: readonly Id[]
  /** Opened by the author, whatever would come first. */
  opened: Id | undefined
}
export const NO_CHOICES: BannerChoices = { order: [], collapsed: [], opened: undefined }

/** Forgets what is over: a banner that comes back is news again. The same object when nothing has changed. */
export function reconcileBanners(choices: BannerChoices, events: readonly RootBannerEvent[]): BannerChoices {
  const active = events.map(({ id }) => id)
  const isActive = (id: Id) => active.includes(id)
  const kept = choices.order.filter(isActive)
  const stopsWriting = events.some(({ id, priority }) => priority === 'writing' && !kept.includes(id))
  const next: BannerChoices = {
    order: [...kept, ...active.filter((id) => !kept.includes(id))],
    collapsed: choices.collapsed.filter(isActive),
    opened: choices.opened && isActive(choices.opened) && !stopsWriting ? choices.opened : undefined,
  }
  return JSON.stringify(next) === JSON.stringify(choices) ? choices : next
}

/** At most one is open; all others leave their names, so none is ever hidden. */
export function arrangeBanners(
  events: readonly RootBannerEvent[],
  { order, collapsed, opened }: BannerChoices,
) {
  const rank = ({ priority, id }: RootBannerEvent) =>
    PRIORITIES.indexOf(priority) * events.length + order.indexOf(id)
  const ordered = events.toSorted((one, other) => rank(one) - rank(other))
  const expanded =
    ordered.find(({ id }) => id === opened) ?? ordered.find(({ id }) => !collapsed.includes(id))
  return { expanded, compact: ordered.filter((event) => event !== expanded) }
}
