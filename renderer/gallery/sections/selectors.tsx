/*
 * Lays out a grid of working examples of the kit's Selector and MultiSelector, varied by
 * placement, size, search, loading, disabled and error state, and by lists from empty to five
 * thousand entries. Section keeps no state itself: it hands an option list to Example for a single
 * choice or to Several for many, and these wrappers hold the chosen value, so the controls don't
 * affect one another. PLOTLINES and the styles are declared below Section, which works because its
 * body runs only after the module has been evaluated.
 */
import * as stylex from '@stylexjs/stylex'
import { Anchor, MapPin, Package, UserRound } from 'lucide-react'
import { useState } from 'react'
import {
  MultiSelector,
  Selector,
  SelectorOption,
  type MultiSelectorProps,
  type OptionEntry,
  type SelectorProps,
} from '../../kit/index.ts'
import { spacing } from '../../kit/tokens.stylex.ts'

export const title = 'Selectors'

/**
 * Shared by most of the single-choice examples, whose initial values 'single' and 'unset' have to
 * match a value here. The last entry brings a disabled row with a description into each of them.
 */
const VIEWPOINTS: OptionEntry[] = [
  { value: 'unset', label: 'Unset' },
  { value: 'single', label: 'One person' },
  { value: 'rotating', label: 'Several in turn', disabled: true, description: 'Per volume only' },
]

/**
 * Puts the entry forms side by side: option objects with icons, a divider, and titled sections
 * whose options may mix objects with a bare string such as 'letter'.
 */
const KINDS: OptionEntry[] = [
  { value: 'character', label: 'Character', icon: UserRound, description: 'Who acts' },
  { value: 'place', label: 'Place', icon: MapPin, description: 'Where it happens' },
  { type: 'divider' },
  { type: 'section', title: 'Things', options: [{ value: 'item', label: 'Item', icon: Package }, 'letter'] },
  { type: 'section', title: 'Groups', options: [{ value: 'crew', label: 'Crew', icon: Anchor }] },
]

const VOLUMES: OptionEntry[] = ['第一卷 潮间带', '第二卷 灯塔', '第三卷 空邮箱', '灯下黑']

/**
 * Values count from zero while labels count from one, so value '4000' is the row reading "Chapter
 * 4001". Index 1 alone gets a long label, which puts one uneven row near the top of an otherwise
 * regular list.
 */
const chapters = (count: number): OptionEntry[] =>
  Array.from({ length: count }, (_, index) => ({
    value: String(index),
    label: `Chapter ${index + 1}${index === 1 ? ', in which the lamp goes out by itself' : ''}`,
  }))
/**
 * Built once at module level, so the examples get the same array on each render instead of a
 * rebuilt one.
 */
const HUNDRED = chapters(100)
const FIVE_THOUSAND = chapters(5000)

export function Section() {
  return (
    <div {...stylex.props(styles.grid)}>
      <Example label="Point of view" options={VIEWPOINTS} placement="below" initial="single" />
      <Example label="Over its trigger" options={VIEWPOINTS} initial="single" />
      <Example
        label="Kind"
        options={KINDS}
        placement="below"
        placeholder="Choose a kind"
        indicatorPosition="start"
      />
      <Example
        label="Volume"
        options={VOLUMES}
        placement="below"
        hasSearch
        searchPlaceholder="Search volumes"
        emptySearchText="No volume is called that."
      />
      <Example label="Small" size="sm" options={VIEWPOINTS} placement="below" initial="unset" />
      <Example label="Large" size="lg" options={VIEWPOINTS} placement="below" initial="unset" />
      <Example
        label="Quiet"
        variant="ghost"
        isLabelHidden
        options={VIEWPOINTS}
        placement="below"
        initial="unset"
      />
      <Example
        label="Unavailable"
        isDisabled
        disabledMessage="Choose a novel first"
        options={VIEWPOINTS}
        initial="unset"
      />
      <Example
        label="With a mistake"
        status={{ type: 'error', message: 'Choose a point of view' }}
        options={VIEWPOINTS}
        placement="below"
      />
      <Example label="Loading" isLoading options={[]} placement="below" />
      <Example label="Empty" options={[]} emptyText="There are no chapters yet." placement="below" />
      <Example
        label="Own rows"
        options={VIEWPOINTS}
        placement="below"
        renderOption={({ label, value }) => <SelectorOption label={label} endContent={value.length} />}
      />
      <Example label="A hundred chapters" options={HUNDRED} placement="below" />
      <Example label="Five thousand chapters" options={FIVE_THOUSAND} placement="below" />
      <Example label="Search five thousand" options={FIVE_THOUSAND} placement="below" hasSearch />
      <Several label="Plotlines" options={PLOTLINES} initial={['letters', 'lamp']} hasClear />
      <Several
        label="By name"
        options={PLOTLINES}
        initial={['letters', 'lamp', 'stairs', 'tide']}
        triggerDisplay="labels"
        hasSelectAll
      />
      <Several
        label="As badges"
        options={PLOTLINES}
        initial={['letters', 'lamp', 'stairs']}
        triggerDisplay="badges"
        maxBadges={2}
        hasSearch
        hasClear
        emptySearchText="No plotline is called that."
      />
      <Several label="None yet" options={PLOTLINES} initial={[]} placeholder="Choose plotlines" />
      <Several label="Several of five thousand" options={FIVE_THOUSAND} initial={['4000']} hasSelectAll />
    </div>
  )
}

/**
 * Holds a disabled entry among the choosable ones and a section ending in a bare string. The
 * initial arrays passed to Several refer to these values, including 'tide' from inside the
 * section.
 */
const PLOTLINES: OptionEntry[] = [
  { value: 'letters', label: 'Letters never sent' },
  { value: 'lamp', label: 'The lamp' },
  { value: 'stairs', label: 'One step too few' },
  {
    value: 'war',
    label: 'The old war',
    disabled: true,
    description: 'Closed in chapter 12, where the last who fought in it tells how it ended',
  },
  { type: 'section', title: 'Waiting', options: [{ value: 'tide', label: 'The great tide' }, 'Heron Bay'] },
]

/**
 * Takes initial out of the props, since it only seeds the state and MultiSelector shouldn't
 * receive it. Later changes to initial have no effect until a remount. The spread comes first so
 * that value and onChange here win over anything passed in.
 */
function Several({ initial, ...props }: Omit<MultiSelectorProps, 'value'> & { initial: string[] }) {
  const [value, setValue] = useState(initial)
  return <MultiSelector {...props} value={value} onChange={setValue} />
}

/**
 * The single-choice counterpart of Several. Without initial the state starts undefined, as in the
 * "Kind" example, which passes a placeholder for that case. The state's value and setter follow
 * the spread, so a caller can't replace them.
 */
function Example({ initial, ...props }: SelectorProps & { initial?: string }) {
  const [value, setValue] = useState(initial)
  return <Selector {...props} value={value} onChange={setValue} />
}

const styles = stylex.create({
  grid: {
    display: 'grid',
    gridTemplateColumns: `repeat(3, calc(${spacing[12]} * 5))`,
    gap: spacing[8],
  },
})
