import {
  ArrowDown,
  ArrowDownUp,
  ArrowUp,
  Calendar,
  Check,
  CheckCheck,
  ChevronDown,
  ChevronLeft,
  ChevronRight,
  ChevronsLeft,
  ChevronsRight,
  CircleCheckBig,
  CircleX,
  Clock,
  Columns2,
  Copy,
  Ellipsis,
  ExternalLink,
  EyeOff,
  Funnel,
  Info,
  Menu,
  Mic,
  Search,
  Square,
  TriangleAlert,
  Wrench,
  X,
  type LucideIcon,
} from 'lucide-react'
import type { ReactElement } from 'react'

/** Slot names to ready icons. Each icon is 1em large, hidden from assistive technology, and takes the stroke
 * of the element around it. */
type IconRegistry = Readonly<Record<string, ReactElement>>

function glyph(Glyph: LucideIcon): ReactElement {
  return <Glyph size="1em" strokeWidth="inherit" aria-hidden />
}

/** The kit's own icons, in force for every slot that a theme does not draw itself. */
export const neutralIconRegistry: IconRegistry = {
  close: glyph(X),
  chevronDown: glyph(ChevronDown),
  chevronLeft: glyph(ChevronLeft),
  chevronRight: glyph(ChevronRight),
  chevronsLeft: glyph(ChevronsLeft),
  chevronsRight: glyph(ChevronsRight),
  check: glyph(Check),
  success: glyph(CircleCheckBig),
  error: glyph(CircleX),
  warning: glyph(TriangleAlert),
  info: glyph(Info),
  calendar: glyph(Calendar),
  clock: glyph(Clock),
  externalLink: glyph(ExternalLink),
  menu: glyph(Menu),
  moreHorizontal: glyph(Ellipsis),
  search: glyph(Search),
  arrowUp: glyph(ArrowUp),
  arrowDown: glyph(ArrowDown),
  arrowsUpDown: glyph(ArrowDownUp),
  funnel: glyph(Funnel),
  eyeSlash: glyph(EyeOff),
  viewColumns: glyph(Columns2),
  copy: glyph(Copy),
  checkDouble: glyph(CheckCheck),
  wrench: glyph(Wrench),
  stop: glyph(Square),
  microphone: glyph(Mic),
}

const themeRegistries = new Map<string, IconRegistry>()

/** Gives a theme icons of its own and answers the function that takes them back. */
export function registerThemeIcons(themeName: string, icons: IconRegistry): () => void {
  themeRegistries.set(themeName, icons)
  return () => {
    if (themeRegistries.get(themeName) === icons) themeRegistries.delete(themeName)
  }
}

/** The icon of a slot in a theme, or nothing for a slot that nobody draws. */
export function getIcon(name: string, themeName?: string): ReactElement | undefined {
  const own = themeName === undefined ? undefined : themeRegistries.get(themeName)?.[name]
  return own ?? (Object.hasOwn(neutralIconRegistry, name) ? neutralIconRegistry[name] : undefined)
}
