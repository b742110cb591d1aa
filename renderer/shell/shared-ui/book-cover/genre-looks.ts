import { CUSTOM_GENRE, type ProjectGenre } from '../../../../shared/novel/options.ts'
import type { MessageKey } from '../../i18n/translate.ts'
import { blossoms, bridge, city, type Drawing, mountains, orbits, sea, signals } from './drawings.tsx'

interface GenreLook {
  /** The pigments of the theme, from the top of a cover to its bottom. */
  pigments: string
  drawing: Drawing
  /** What the cover calls the genre; nothing where the author has chosen none. */
  labelKey?: MessageKey
}

const other = { pigments: '--cover-other', drawing: bridge }

const LOOKS: Record<ProjectGenre, GenreLook> = {
  玄幻修真: { pigments: '--cover-fantasy', drawing: mountains, labelKey: 'dashboard.genre.xianxia' },
  都市异能: { pigments: '--cover-urban', drawing: city, labelKey: 'dashboard.genre.urbanFantasy' },
  赛博朋克: { pigments: '--cover-cyberpunk', drawing: signals, labelKey: 'dashboard.genre.cyberpunk' },
  悬疑惊悚: { pigments: '--cover-mystery', drawing: sea, labelKey: 'dashboard.genre.suspenseThriller' },
  科幻星际: { pigments: '--cover-space', drawing: orbits, labelKey: 'dashboard.genre.scifiSpace' },
  古代言情: { pigments: '--cover-romance', drawing: blossoms, labelKey: 'dashboard.genre.ancientRomance' },
  冒险: { ...other, labelKey: 'dashboard.genre.adventure' },
  历史: { ...other, labelKey: 'dashboard.genre.history' },
  克苏鲁: { ...other, labelKey: 'dashboard.genre.cthulhu' },
  轻小说: { ...other, labelKey: 'dashboard.genre.lightNovel' },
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
