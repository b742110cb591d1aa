import type { ReactNode } from 'react'

export const hostOf = (address: string | undefined): string =>
  address && URL.canParse(address) ? new URL(address).hostname : ''

/** The first that leads to the web; whatever else a page or a service has sent is no link. */
export const safeSource = (...candidates: unknown[]): string | undefined =>
  candidates.find(
    (candidate): candidate is string =>
      typeof candidate === 'string' && /^https?:/i.test(candidate) && URL.canParse(candidate),
  )

/** Opens in the author's own browser. */
export function SourceLink({ url, children }: { url: string; children: ReactNode }) {
  return (
    <a
      href={url}
      target="_blank"
      rel="noreferrer"
      className="underline decoration-dotted underline-offset-2 wrap-anywhere"
    >
      {children}
    </a>
  )
}
