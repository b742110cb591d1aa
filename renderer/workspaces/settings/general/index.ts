export { AboutSection } from './about-section.tsx'
export { KeyboardShortcutsSettings } from './shortcuts-section.tsx'
export { FeatureTourSection } from './tour-section.tsx'
