/**
 * Decides whether an address may be handed to the operating system, and hands it over. A policy
 * lists the schemes and, if it is strict about them, the hosts; the decision is a plain value that
 * can be tested without opening anything. The opening function turns a refusal into one error
 * class and a failure of the system into another, so callers can tell them apart.
 */
interface ExternalOpenPolicy {
  /** For error messages, such as "windows-store". */
  name: string
  /** With their colon: "https:". */
  allowedSchemes: readonly string[]
  /** Null allows any host. */
  allowedHosts: readonly string[] | null
}

type RefusalReason = 'unparsable_url' | 'scheme_not_allowed' | 'userinfo_not_allowed' | 'host_not_allowed'
type ExternalOpenDecision =
  | { allowed: true; url: string }
  | { allowed: false; reason: RefusalReason; detail: string }

export class ExternalOpenBlockedError extends Error {
  override name = 'ExternalOpenBlockedError'
  readonly policyName: string
  readonly reason: RefusalReason
  readonly detail: string

  constructor(policyName: string, reason: RefusalReason, detail: string) {
    super(`The "${policyName}" URL was not opened: ${detail}`)
    this.policyName = policyName
    this.reason = reason
    this.detail = detail
  }
}

export class ExternalOpenFailedError extends Error {
  override name = 'ExternalOpenFailedError'
  readonly policyName: string

  constructor(policyName: string, cause: unknown) {
    // Anything can be thrown, so a cause that is no Error is put into words by String.
    const reason = cause instanceof Error ? cause.message : String(cause)
    super(`The OS handler failed to open the "${policyName}" URL: ${reason}`, { cause })
    this.policyName = policyName
  }
}

/** What links in pages may open: ordinary web addresses and mail. */
export const LINK_POLICY: ExternalOpenPolicy = {
  name: 'link',
  allowedSchemes: ['https:', 'http:', 'mailto:'],
  allowedHosts: null,
}

/**
 * The first check that fails gives the reason: syntax, scheme, userinfo, host.
 */
export function evaluateExternalOpen(rawUrl: string, policy: ExternalOpenPolicy): ExternalOpenDecision {
  const refuse = (reason: RefusalReason, detail: string) => ({ allowed: false, reason, detail }) as const
  if (!URL.canParse(rawUrl)) return refuse('unparsable_url', 'the value is not a valid URL')
  const url = new URL(rawUrl)
  // The parser gives the scheme in lower case with its colon, so a policy entry such as "HTTPS:"
  // or "https" would never match.
  if (!policy.allowedSchemes.includes(url.protocol)) {
    return refuse('scheme_not_allowed', `scheme "${url.protocol}" is not allowed`)
  }
  // Only null skips the userinfo and host checks; an empty list refuses every host.
  if (policy.allowedHosts) {
    if (url.username || url.password) return refuse('userinfo_not_allowed', 'the URL carries userinfo')
    // The host includes a port unless it is the scheme's default: "apps.example.com:8443" does not
    // match "apps.example.com", but ":443" on https is dropped and does.
    const host = url.host.toLowerCase()
    if (!policy.allowedHosts.some((allowed) => allowed.toLowerCase() === host)) {
      return refuse('host_not_allowed', `host "${host}" is not in the allowlist`)
    }
  }
  return { allowed: true, url: url.href }
}

/** Opens the normalised address, never the text as it came. */
export async function openExternalStrict(
  rawUrl: string,
  policy: ExternalOpenPolicy,
  openExternal: (url: string) => Promise<void>,
): Promise<void> {
  const decision = evaluateExternalOpen(rawUrl, policy)
  // Thrown outside the try, or a refusal would be wrapped as a failure of the system.
  if (!decision.allowed) throw new ExternalOpenBlockedError(policy.name, decision.reason, decision.detail)
  try {
    await openExternal(decision.url)
  } catch (error) {
    throw new ExternalOpenFailedError(policy.name, error)
  }
}
