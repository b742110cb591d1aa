// The companion beside the page: how it looks, what it says, and what it knows of the writing.
export { PetSprite } from './drawing/pet-sprite.tsx'
export { ConnectedPet } from './late-pet.tsx'
export { followPetOfOtherWindows, usePetStore } from './pet-store.ts'
export { isPetSize, LONGEST_PET_NAME, PET_IDS, PET_SIZES, type PetSize } from './preferences.ts'
export type { PetWritingProgress } from './writing/tracker.ts'
export { usePetWritingStore } from './writing/writing-store.ts'
