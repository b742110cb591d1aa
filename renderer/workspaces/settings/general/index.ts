export { AboutSection } from './about-section.tsx'
export { KeyboardShortcutsSettings } from './shortcuts-section.tsx'
