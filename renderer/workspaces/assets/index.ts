// The author's record of the story: who and what is in it, and what holds them together.
export { GlobalAssetLibrary } from './global-asset-library.tsx'
export { ReferenceLibraryWorkspace } from './reference-library-workspace.tsx'
