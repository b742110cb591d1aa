/*
 * Lets the author move between the destinations of a novel, by tabs or by a compact selector. Both
 * controls are filled from `DESTINATIONS` and report to the same `select`. The open destination
 * belongs to the caller, so the control shows another one only when new props arrive.
 */
import type { WorkspaceDestination } from '../../../../shared/novel/index.ts'
import { Tab, TabList } from '../../../kit/index.ts'
import { Selector, useTranslation } from '../../../shell/index.ts'
import { type Destination, DESTINATIONS } from '../destinations.ts'

interface DestinationSwitchProps {
  label: string
  destination: Destination
  isCompact: boolean
  onSelect: (id: WorkspaceDestination) => void
}

/** The ways through a novel, as tabs, or as a list where there is no room for them. */
export function DestinationSwitch({ label, destination, isCompact, onSelect }: DestinationSwitchProps) {
  const { t } = useTranslation()
  // The lookup turns a plain string into a known id; null or a foreign value finds nothing and is
  // dropped. The comparison goes by object, so `destination` has to be an entry of `DESTINATIONS`
  // itself and not a copy.
  const select = (value: string | null) => {
    const chosen = DESTINATIONS.find(({ id }) => id === value)
    if (chosen && chosen !== destination) onSelect(chosen.id)
  }
  // One alone is no choice.
  if (isCompact && DESTINATIONS.length > 1) {
    return (
      <Selector
        label={t(destination.labelKey)}
        isLabelHidden
        width={132}
        value={destination.id}
        options={DESTINATIONS.map(({ id, labelKey, descriptionKey, icon }) => ({
          value: id,
          label: t(labelKey),
          description: t(descriptionKey),
          icon,
        }))}
        onChange={select}
      />
    )
  }
  return (
    <TabList aria-label={label} value={destination.id} onChange={select}>
      {DESTINATIONS.map(({ id, labelKey, descriptionKey, icon }) => (
        <Tab key={id} value={id} label={t(labelKey)} icon={icon} aria-description={t(descriptionKey)} />
      ))}
    </TabList>
  )
}
