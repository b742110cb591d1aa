/*
 * Keeps the view options in React state and writes the lasting ones to account storage as strings.
 * They are read once, when the state is first made; from then on a change goes to the state and to
 * storage together.
 */
import { useState } from 'react'
import { accountStorage } from '../../../shell/index.ts'

/** How the author likes the room. Kept for their account, except for what belongs to one sitting. */
export interface EditorViewOptions {
  isRailCollapsed: boolean
  fontFamily: string
  fontSize: string
  isImmersive: boolean
  isFocusParagraph: boolean
  /** Names of the story world are underlined. */
  isAssetHighlight: boolean
}

const KEYS = {
  isRailCollapsed: 'quillVane_leftSidebarCollapsed',
  fontFamily: 'quillVane_editorFontFamily',
  fontSize: 'quillVane_editorFontSize',
  isAssetHighlight: 'quillVane_editorAssetHighlight',
} as const

export function useEditorViewOptions(): [EditorViewOptions, (change: Partial<EditorViewOptions>) => void] {
  // The two comparisons give opposite defaults when nothing is stored: the rail starts open, the
  // highlight starts on.
  const [view, setView] = useState((): EditorViewOptions => ({
    isRailCollapsed: accountStorage.getItem(KEYS.isRailCollapsed) === 'true',
    fontFamily: accountStorage.getItem(KEYS.fontFamily) ?? 'system-ui',
    fontSize: accountStorage.getItem(KEYS.fontSize) ?? '16',
    isImmersive: false,
    isFocusParagraph: false,
    isAssetHighlight: accountStorage.getItem(KEYS.isAssetHighlight) !== 'false',
  }))
  const change = (part: Partial<EditorViewOptions>) => {
    setView((before) => ({ ...before, ...part }))
    // Fields without a key, isImmersive and isFocusParagraph, change in the state alone.
    for (const [field, key] of Object.entries(KEYS)) {
      const value = part[field as keyof typeof KEYS]
      // Only undefined is skipped. False must be written, as 'false', or the highlight would come
      // back on.
      if (value === undefined) continue
      try {
        accountStorage.setItem(key, String(value))
      } catch (error) {
        console.error('The view could not be kept:', error)
      }
    }
  }
  return [view, change]
}
