/**
 * Faces whose lists of slices are long, and which few pages need: they come with the first text of the program's own in
 * that language, with the first novel in it, or when the page rests.
 */
export const loadChineseFaces = (): Promise<unknown> => import('./chinese-faces.css')
export const loadJapaneseFaces = (): Promise<unknown> => import('./japanese-faces.css')
export const loadKoreanFaces = (): Promise<unknown> => import('./korean-faces.css')
