import type { Language } from '../text/index.ts'
import type { BookCoverReference, DirectoryStatus } from './rankings.ts'

/** One of the author's own reports, as lists show it. */
export interface PersonalReport {
  id: string
  title: string
  bookTitle: string
  bookAuthor: string
  language: Language
  createdAt: number
  /** In the library of books, if it has been found there. */
  bookId: string | null
  genre: string | null
  tags: string[]
}

/** A report in the list of all that the author can read. */
export interface ResearchLibraryEntry {
  key: string
  origin: 'mine' | 'official'
  /** Null for an official one that is not on this computer yet. */
  reportId: string | null
  title: string
  bookTitle: string
  author: string
  language: Language
  genre: string | null
  tags: string[]
  updatedAt: number
  /** The published edition, if it is one. */
  official: { bookId: string; pairId: string } | null
  /** The book's own, where one is published. */
  cover: { bookId: string; picture: BookCoverReference } | null
}

export interface ResearchLibraryRequest {
  filter?: ResearchLibraryEntry['origin'] | 'all'
  /** Found in titles, authors, genres and tags. */
  query?: string
  language?: Language | 'all'
  /** From 1. */
  page?: number
}

export const LIBRARY_PAGE_SIZE = 20

export interface ResearchLibraryPage {
  items: ResearchLibraryEntry[]
  total: number
  /** The one that was asked for, or the last there is. */
  page: number
  /** Of the official ones. */
  cloudStatus: DirectoryStatus
}

export interface LinkedReport {
  id: string
  title: string
  bookTitle: string
  bookAuthor: string
}

export interface LibraryRequests {
  researchBooksList: { input: ResearchLibraryRequest; result: ResearchLibraryPage }
  /** Those that the assistant has read for a novel. */
  researchBooksProject: { input: { projectId: string }; result: LinkedReport[] }
}
