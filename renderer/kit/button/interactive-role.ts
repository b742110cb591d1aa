interface InteractiveRoleOptions {
  href?: string
  onClick?: unknown
  isDisabled?: boolean
}

/**
 * What an element that may or may not act is to assistive technology. Being disabled changes nothing: a
 * disabled link is still announced as the link that it will be again.
 */
export function useInteractiveRole({ href, onClick }: InteractiveRoleOptions): 'link' | 'button' | undefined {
  if (href !== undefined) return 'link'
  return onClick ? 'button' : undefined
}
