import { ASSISTANT_RAIL, clamp, MINIMUM_MAIN_WIDTH, SIDEBAR } from './pane-widths.ts'

/** The rail gives way first, down to its minimum, so that the main content keeps its own. */
function effectiveRailWidth(windowWidth: number, preferredWidth: number, sidebarWidth: number): number {
  const room = windowWidth - sidebarWidth - MINIMUM_MAIN_WIDTH
  return clamp(preferredWidth, ASSISTANT_RAIL.min, clamp(room, ASSISTANT_RAIL.min, ASSISTANT_RAIL.max))
}

/**
 * Shares the window out. A rail that is not docked floats over the main content and takes nothing from it. A
 * window too narrow for all three narrows the sidebar to its minimum, and then the main content.
 */
export function resolveColumnWidths(
  windowWidth: number,
  preferredSidebarWidth: number,
  preferredRailWidth: number,
  railDocked: boolean,
  sidebarCollapsed = false,
): { sidebarWidth: number; railWidth: number; mainWidth: number } {
  const minimum = sidebarCollapsed ? 0 : SIDEBAR.min
  const wanted = sidebarCollapsed ? 0 : clamp(preferredSidebarWidth, SIDEBAR.min, SIDEBAR.max)
  const railWidth = effectiveRailWidth(windowWidth, preferredRailWidth, wanted)
  if (!railDocked) return { sidebarWidth: wanted, railWidth, mainWidth: windowWidth - wanted }
  const room = windowWidth - railWidth - MINIMUM_MAIN_WIDTH
  const sidebarWidth = Math.min(wanted, Math.max(room, minimum))
  return { sidebarWidth, railWidth, mainWidth: windowWidth - sidebarWidth - railWidth }
}
