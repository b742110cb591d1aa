/*
 * Pairs each stored genre with the message keys for its full and its short name, in the order that
 * a form shows.
 */
import { PROJECT_GENRES, type ProjectGenre } from '../../../shared/novel/options.ts'
import type { MessageKey } from '../i18n/translate.ts'

interface GenreOption {
  /** What is stored. */
  value: ProjectGenre
  labelKey: MessageKey
  /** A shorter name, for chips. */
  chipKey: MessageKey
}

/**
 * Taken by position: these names must follow the order of `PROJECT_GENRES`, or a genre would be
 * stored under the label of another. The order in the form is set separately below.
 */
const [xianxia, urban, cyberpunk, suspense, space, romance, adventure, history, cthulhu, lightNovel, custom] =
  PROJECT_GENRES

/**
 * Without a key for the chip the full label serves there, too.
 */
const option = (value: ProjectGenre, labelKey: MessageKey, chipKey = labelKey): GenreOption => ({
  value,
  labelKey,
  chipKey,
})

/** The genres in the order in which a form offers them. */
export const genreOptions: readonly GenreOption[] = [
  option(xianxia, 'dashboard.genre.xianxia', 'dashboard.genre.fantasy'),
  option(space, 'dashboard.genre.scifiSpace', 'dashboard.genre.scifi'),
  option(cyberpunk, 'dashboard.genre.cyberpunk'),
  option(suspense, 'dashboard.genre.suspenseThriller', 'dashboard.genre.mystery'),
  option(urban, 'dashboard.genre.urbanFantasy', 'dashboard.genre.urban'),
  option(history, 'dashboard.genre.history'),
  option(romance, 'dashboard.genre.ancientRomance', 'dashboard.genre.romance'),
  option(adventure, 'dashboard.genre.adventure'),
  option(cthulhu, 'dashboard.genre.cthulhu'),
  option(lightNovel, 'dashboard.genre.lightNovel'),
  option(custom, 'dashboard.genre.custom'),
]
