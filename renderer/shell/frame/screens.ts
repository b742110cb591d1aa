import type { AnyRouter, ParsedLocation } from '@tanstack/react-router'

declare module '@tanstack/react-router' {
  interface StaticDataRouteOption {
    /** A page may show several screens, one after the other: which one its search means. */
    screenOf?: (search: Record<string, unknown>) => string
    /** Whether that one remembers by itself where its reader was. */
    keepsPlace?: (search: Record<string, unknown>) => boolean
  }
}

const optionsAt = (router: AnyRouter, { pathname }: ParsedLocation) =>
  (router.routesByPath as Record<string, { options: { staticData?: StaticData } } | undefined>)[pathname]
    ?.options.staticData

type StaticData = import('@tanstack/react-router').StaticDataRouteOption

interface Move {
  fromLocation?: ParsedLocation
  toLocation: ParsedLocation
  pathChanged: boolean
}

/** Whether the author sees something else now, and not the same page with another filter. */
export function isOtherScreen(router: AnyRouter, { fromLocation, toLocation, pathChanged }: Move): boolean {
  const screenOf = optionsAt(router, toLocation)?.screenOf
  if (pathChanged || !fromLocation || !screenOf) return pathChanged
  return screenOf(fromLocation.search) !== screenOf(toLocation.search)
}

export const keepsPlace = (router: AnyRouter, location: ParsedLocation): boolean =>
  optionsAt(router, location)?.keepsPlace?.(location.search) ?? false
