import type { OfficialDirectory, OfficialPair } from '../../shared/research/index.ts'
import { definePorts, type LocalDatabase } from '../runtime/index.ts'

interface ResearchPorts {
  /**
   * As far as they are known right now. If they are wanted, what is missing is asked for meanwhile, and every window hears
   * of it.
   */
  knownOfficialBooks(database: LocalDatabase, isWanted: boolean): OfficialDirectory
  /** Waits for the service as long as nothing is known. */
  listOfficialBooks(database: LocalDatabase): Promise<OfficialDirectory>
  readOfficialPair(database: LocalDatabase, book: { bookId: string; pairId: string }): Promise<OfficialPair>
}

export const { ports: researchPorts, connect: connectResearchPorts } = definePorts<ResearchPorts>({
  knownOfficialBooks: () => ({ books: [], status: 'unavailable' }),
  listOfficialBooks: async () => ({ books: [], status: 'unavailable' }),
  readOfficialPair: async () => {
    throw new Error('There are no official reports.')
  },
})
