/** The guide is a page on the web, whose address a build is given. Without one nothing leads there. */
export const USER_GUIDE_ADDRESS: string | undefined = secureAddress(
  import.meta.env.VITE_LARKSPINDLE_USER_GUIDE_URL,
)

function secureAddress(address: unknown): string | undefined {
  return typeof address === 'string' && address.startsWith('https://') ? address : undefined
}
