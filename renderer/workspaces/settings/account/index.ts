export { AccountDeletionSection } from './deletion-section.tsx'
export { AccountIdentitySection } from './identity-section.tsx'
export { AccountLinkedAccountsSection } from './linked-section.tsx'
