// Messages that are heard, not seen. Two hidden regions serve the whole page. A modal dialog silences
// everything outside it, these regions too, so it brings a pair of its own for as long as it is open.

type Politeness = 'polite' | 'assertive'
type Regions = Record<Politeness, HTMLElement>

const MARKER = 'data-velmor-live-region'
const HIDDEN =
  'position: absolute; width: 1px; height: 1px; margin: -1px; padding: 0; border: 0; overflow: hidden; ' +
  'clip-path: inset(50%); white-space: nowrap;'

let pageRegions: Regions | undefined
let dialogRegions: readonly Regions[] = []

export function createRegion(politeness: Politeness, parent: HTMLElement = document.body): HTMLElement {
  const region = document.createElement('div')
  region.setAttribute('aria-live', politeness)
  region.setAttribute('aria-atomic', 'true')
  region.setAttribute('role', politeness === 'polite' ? 'status' : 'alert')
  region.setAttribute(MARKER, politeness)
  region.style.cssText = HIDDEN
  parent.append(region)
  return region
}

/** The page's pair, made at its first use and put back when something has removed it. */
export function getRegions(): Regions | undefined {
  if (typeof document === 'undefined') return undefined
  pageRegions ??= { polite: createRegion('polite'), assertive: createRegion('assertive') }
  for (const region of Object.values(pageRegions)) {
    if (!region.isConnected) document.body.append(region)
  }
  return pageRegions
}

/** Lets an open modal dialog speak. Answers the function that ends it. */
export function addDialogRegions(dialog: HTMLElement): () => void {
  const regions = { polite: createRegion('polite', dialog), assertive: createRegion('assertive', dialog) }
  dialogRegions = [...dialogRegions, regions]
  return () => {
    dialogRegions = dialogRegions.filter((other) => other !== regions)
    for (const region of Object.values(regions)) region.remove()
  }
}

/** Has a message read aloud, at the next pause or at once. */
export function announce(message: string, politeness: Politeness = 'polite'): void {
  const region = (dialogRegions.at(-1) ?? getRegions())?.[politeness]
  if (!region) return
  // Only a change is read: the same message again differs by a blank that nobody hears.
  region.textContent = region.textContent === message ? `${message}\u00A0` : message
}
