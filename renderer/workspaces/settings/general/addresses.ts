/** Where a build leads its authors. What it was not given has no entry. */
const secure = (address: unknown) =>
  typeof address === 'string' && address.startsWith('https://') ? address : undefined
const mail = (address: unknown) =>
  typeof address === 'string' && /^[^\s@]+@[^\s@]+$/.test(address) ? address : undefined

export const WEBSITE = secure(import.meta.env.VITE_LARKSPINDLE_WEBSITE_URL)
export const PRIVACY_POLICY = secure(import.meta.env.VITE_LARKSPINDLE_PRIVACY_URL)
export const CHAT = secure(import.meta.env.VITE_LARKSPINDLE_CHAT_URL)
export const SUPPORT_MAIL = mail(import.meta.env.VITE_LARKSPINDLE_SUPPORT_MAIL)

export const mailTo = (address: string, subject: string) =>
  `mailto:${address}?subject=${encodeURIComponent(subject)}`
