import { CUSTOM_GENRE, type ProjectGenre } from '../../../../shared/novel/options.ts'
import {
  blossoms,
  bridge,
  chart,
  city,
  columns,
  type Drawing,
  mountains,
  orbits,
  planes,
  sea,
  signals,
  tentacles,
} from './drawings.tsx'

interface GenreLook {
  /** The pigments of the theme, from the top of a cover to its bottom. */
  pigments: string
  drawing: Drawing
}

/** Genres without pigments of their own differ by what is drawn. */
const other = (drawing: Drawing): GenreLook => ({ pigments: '--cover-other', drawing })

const LOOKS: Record<ProjectGenre, GenreLook> = {
  玄幻修真: { pigments: '--cover-fantasy', drawing: mountains },
  都市异能: { pigments: '--cover-urban', drawing: city },
  赛博朋克: { pigments: '--cover-cyberpunk', drawing: signals },
  悬疑惊悚: { pigments: '--cover-mystery', drawing: sea },
  科幻星际: { pigments: '--cover-space', drawing: orbits },
  古代言情: { pigments: '--cover-romance', drawing: blossoms },
  冒险: other(chart),
  历史: other(columns),
  克苏鲁: other(tentacles),
  轻小说: other(planes),
  自定义: other(bridge),
}

const isGenre = (genre: string): genre is ProjectGenre => Object.hasOwn(LOOKS, genre)

export function genreLook(genre: string): GenreLook {
  return LOOKS[isGenre(genre) ? genre : CUSTOM_GENRE]
}

/** The colours of a cover without a picture, as a CSS image. */
export function getGenreGradient(genre: string): string {
  return `linear-gradient(150deg, var(${genreLook(genre).pigments}))`
}
