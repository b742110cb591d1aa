import type { ListedPlotline } from '../../../../../shared/story/index.ts'

/** From so many chapters on, it is said that nothing has moved a line. */
export const LONG_STALL = 10

const isOpen = ({ lifecycleStatus }: ListedPlotline) =>
  lifecycleStatus === 'planned' || lifecycleStatus === 'active'

/** What waits longest comes first; of those that are over, what ended last. */
export function arrangePlotlines(plotlines: readonly ListedPlotline[]) {
  const lastOrder = ({ lastEntryChapter }: ListedPlotline) => lastEntryChapter?.orderIndex ?? -1
  return {
    open: plotlines.filter(isOpen).toSorted((one, other) => other.stalledChapters - one.stalledChapters),
    closed: plotlines
      .filter((plotline) => !isOpen(plotline))
      .toSorted(
        (one, other) => lastOrder(other) - lastOrder(one) || one.name.localeCompare(other.name, 'zh-Hans-CN'),
      ),
  }
}
