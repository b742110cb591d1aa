import { CUSTOM_GENRE, type ProjectGenre } from '../../../../shared/novel/options.ts'
import { blossoms, bridge, city, type Drawing, mountains, orbits, sea, signals } from './drawings.tsx'

interface GenreLook {
  /** The pigments of the theme, from the top of a cover to its bottom. */
  pigments: string
  drawing: Drawing
}

const other = { pigments: '--cover-other', drawing: bridge }

const LOOKS: Record<ProjectGenre, GenreLook> = {
  玄幻修真: { pigments: '--cover-fantasy', drawing: mountains },
  都市异能: { pigments: '--cover-urban', drawing: city },
  赛博朋克: { pigments: '--cover-cyberpunk', drawing: signals },
  悬疑惊悚: { pigments: '--cover-mystery', drawing: sea },
  科幻星际: { pigments: '--cover-space', drawing: orbits },
  古代言情: { pigments: '--cover-romance', drawing: blossoms },
  冒险: other,
  历史: other,
  克苏鲁: other,
  轻小说: other,
  自定义: other,
}

const isGenre = (genre: string): genre is ProjectGenre => Object.hasOwn(LOOKS, genre)

export function genreLook(genre: string): GenreLook {
  return LOOKS[isGenre(genre) ? genre : CUSTOM_GENRE]
}

/** The colours of a cover without a picture, as a CSS image. */
export function getGenreGradient(genre: string): string {
  return `linear-gradient(150deg, var(${genreLook(genre).pigments}))`
}
