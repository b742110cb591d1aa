/*
 * Maps genre keys to the English labels that a reader sees.
 */
import type { genres as source } from '../zh-CN/genres.ts'

/**
 * Go by the label, not the key: mystery reads “Suspense”, and suspenseThriller reads “Suspense and
 * thriller”. Near pairs such as scifi and scifiSpace need labels that differ, or two genres would
 * look the same in a list.
 */
export const genres = {
  'dashboard.genre.xianxia': 'Xianxia fantasy',
  'dashboard.genre.scifiSpace': 'Space sci-fi',
  'dashboard.genre.cyberpunk': 'Cyberpunk',
  'dashboard.genre.suspenseThriller': 'Suspense and thriller',
  'dashboard.genre.urbanFantasy': 'Urban fantasy',
  'dashboard.genre.history': 'History',
  'dashboard.genre.ancientRomance': 'Historical romance',
  'dashboard.genre.adventure': 'Adventure',
  'dashboard.genre.cthulhu': 'Cthulhu mythos',
  'dashboard.genre.lightNovel': 'Light novel',
  'dashboard.genre.custom': 'Custom',
  'dashboard.genre.fantasy': 'Fantasy',
  'dashboard.genre.scifi': 'Sci-fi',
  'dashboard.genre.mystery': 'Suspense',
  'dashboard.genre.urban': 'Urban',
  'dashboard.genre.romance': 'Romance',
} satisfies Record<keyof typeof source, string>
