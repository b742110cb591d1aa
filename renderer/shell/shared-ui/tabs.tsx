import {
  createContext,
  type HTMLAttributes,
  type ReactNode,
  useContext,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { type IconSlot, Tab, TabList, type TabListProps } from '../../kit/index.ts'
import { cn } from '../cn.ts'

interface TabsState {
  /** Tells the tabs of one place on the page from those of another. */
  id: string
  value: string
  onChange: (value: string) => void
}

const TabsContext = createContext<TabsState | undefined>(undefined)

const tabId = (tabs: TabsState, value: string) => `${tabs.id}-tab-${value}`
const panelId = (tabs: TabsState, value: string) => `${tabs.id}-panel-${value}`

function useTabs(): TabsState {
  const tabs = useContext(TabsContext)
  if (!tabs) throw new Error('TabsList and TabsPanel must stand inside Tabs')
  return tabs
}

/** Holds a list of tabs and its panels together, wherever in it they stand. */
export function Tabs({
  value,
  onChange,
  children,
}: {
  value: string
  onChange: (value: string) => void
  children: ReactNode
}) {
  const id = useId()
  const tabs = useMemo(() => ({ id, value, onChange }), [id, value, onChange])
  return <TabsContext value={tabs}>{children}</TabsContext>
}

interface TabItem {
  id: string
  label: string
  icon?: IconSlot
  /** What the tab holds, read out after its name. */
  title?: string
  /** Where a guided tour finds it. */
  dataTour?: string
}

export function TabsList({
  items,
  ...list
}: { items: readonly TabItem[] } & Omit<TabListProps, 'value' | 'onChange' | 'role' | 'children'>) {
  const tabs = useTabs()
  return (
    <TabList {...list} role="tablist" value={tabs.value} onChange={tabs.onChange}>
      {items.map(({ id, label, icon, title, dataTour }) => (
        <Tab
          key={id}
          id={tabId(tabs, id)}
          panelId={panelId(tabs, id)}
          value={id}
          label={label}
          icon={icon}
          aria-description={title}
          data-tour={dataTour}
        />
      ))}
    </TabList>
  )
}

interface TabsPanelProps extends HTMLAttributes<HTMLDivElement> {
  value: string
  /** Keeps the children mounted while another tab is chosen. */
  forceMount?: boolean
}

export function TabsPanel({
  value,
  forceMount = false,
  hidden = false,
  className,
  children,
  ...attributes
}: TabsPanelProps) {
  const tabs = useTabs()
  const isSelected = tabs.value === value
  const { ref, holdsControl } = useHoldsControl()
  return (
    <div
      {...attributes}
      ref={ref}
      id={panelId(tabs, value)}
      role="tabpanel"
      aria-labelledby={tabId(tabs, value)}
      // The keyboard goes on from the tab to the first control, or to a text that has none.
      tabIndex={holdsControl ? undefined : 0}
      hidden={hidden || !isSelected}
      className={cn('rounded-(--radius-inner)', className)}
    >
      {(isSelected || forceMount) && children}
    </div>
  )
}

const CONTROL = 'a[href], button, input, select, textarea, [contenteditable], [tabindex]'

function useHoldsControl() {
  const ref = useRef<HTMLDivElement>(null)
  const [holdsControl, setHoldsControl] = useState(true)
  useLayoutEffect(() => {
    const panel = ref.current!
    const look = () => setHoldsControl(panel.querySelector(CONTROL) !== null)
    look()
    // What it shows may still be loading.
    const changes = new MutationObserver(look)
    changes.observe(panel, { childList: true, subtree: true })
    return () => changes.disconnect()
  }, [])
  return { ref, holdsControl }
}
