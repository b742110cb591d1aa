import type { ProjectGenre } from '../../../../shared/novel/index.ts'
import { toProjectGenre } from '../../../novel/index.ts'

/** Models know the genres by their English names, too. */
const ENGLISH: Partial<Record<string, ProjectGenre>> = {
  'eastern fantasy': '玄幻修真',
  xianxia: '玄幻修真',
  xuanhuan: '玄幻修真',
  'urban fantasy': '都市异能',
  'urban supernatural': '都市异能',
  urban: '都市异能',
  cyberpunk: '赛博朋克',
  'suspense thriller': '悬疑惊悚',
  suspense: '悬疑惊悚',
  thriller: '悬疑惊悚',
  mystery: '悬疑惊悚',
  'space sci-fi': '科幻星际',
  'sci-fi': '科幻星际',
  'science fiction': '科幻星际',
  'ancient romance': '古代言情',
  romance: '古代言情',
  adventure: '冒险',
  history: '历史',
  historical: '历史',
  cthulhu: '克苏鲁',
  eldritch: '克苏鲁',
  'light novel': '轻小说',
}

export const genreFrom = (word: string): ProjectGenre => {
  const given = word.trim()
  return ENGLISH[given.toLowerCase()] ?? toProjectGenre(given)
}
