/*
 * Wraps the kit's selector with two defaults: the placement below, and options whose label gets a
 * tooltip while it is cut off. `renderOption` puts each label into a `SelectorLabel`, which
 * measures itself whenever its size changes.
 */
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import {
  DefaultOption,
  Selector as KitSelector,
  observeResize,
  type OptionData,
  type SelectableOption,
  type SelectorProps,
  Tooltip,
} from '../../kit/index.ts'

/** The selector of every page: its list opens below, and a name that is cut off shows itself whole. */
export function Selector<Option extends OptionData = OptionData>({
  renderOption: ownRenderOption = renderOption,
  placement = 'below',
  ...props
}: SelectorProps<Option>) {
  return <KitSelector renderOption={ownRenderOption} placement={placement} {...props} />
}

/**
 * An option without a label shows its value.
 */
export function renderOption(option: SelectableOption) {
  return (
    <DefaultOption option={{ ...option, label: <SelectorLabel label={option.label ?? option.value} /> }} />
  )
}

/** One pixel is rounding, not a letter. */
const isCutOff = (element: Element) => element.scrollWidth - element.clientWidth > 1

function SelectorLabel({ label }: { label: ReactNode }) {
  const text = useRef<HTMLSpanElement>(null)
  const [isClipped, setIsClipped] = useState(false)
  useLayoutEffect(() => {
    const { current } = text
    // A text of 102 pixels in a box of 100 counts as cut off, one of 101 doesn't. The returned
    // value serves as the effect's cleanup, so a new label is observed afresh.
    return current ? observeResize(current, () => setIsClipped(isCutOff(current))) : undefined
  }, [label])
  return (
    <>
      <span ref={text} className="block min-w-0 truncate">
        {label}
      </span>
      {isClipped && <Tooltip anchorRef={text} content={label} placement="end" focusTrigger="never" />}
    </>
  )
}
