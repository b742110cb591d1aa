import type { CSSProperties } from 'react'
import { manuscriptCountsWords, type ProjectLanguage } from '../../../shared/novel/index.ts'
import { cn, type Language } from '../../shell/index.ts'

interface ProseFont {
  id: string
  /** As the face is called in Chinese, and everywhere else. */
  names: readonly [chinese: string, elsewhere: string]
  family: string
  className: string
}

const SERIF = 'var(--font-family-manuscript)'
/** What Linux calls its interface's face is whatever its maker had at hand, and often poor to read. */
const SYSTEM = navigator.platform.startsWith('Linux') ? '' : 'system-ui, '
/**
 * Chinese dashes and quotes are as wide as its characters, which the system's face may not know. The marks bring
 * their own comma: were the system's face named twice in a row, the browser would not load all of the next ones.
 */
const SANS = `var(--prose-marks,) ${SYSTEM}var(--font-family-body)`

const font = (id: string, names: ProseFont['names'], family: string, className: string): ProseFont => ({
  id,
  names,
  family,
  className,
})

/** The faces an author may write in, the first one to begin with. All but the first two are made for Chinese. */
export const PROSE_FONTS: readonly ProseFont[] = [
  font('system-ui', ['System UI', 'System UI'], SANS, 'font-normal'),
  font('source-han-serif', ['思源宋体', 'Source Han Serif'], SERIF, 'tracking-[0.05em] font-medium'),
  font(
    'source-han-sans',
    ['思源黑体', 'Source Han Sans'],
    `'Source Han Sans SC', 'Noto Sans SC Variable', ${SANS}`,
    'tracking-[0.025em] font-normal',
  ),
  font(
    'microsoft-yahei',
    ['微软雅黑', 'Microsoft YaHei'],
    `'Microsoft YaHei', ${SANS}`,
    'font-normal antialiased',
  ),
  font(
    'pingfang-sc',
    ['苹方', 'PingFang SC'],
    `'PingFang SC', ${SANS}`,
    'tracking-[0.025em] font-normal antialiased',
  ),
  font(
    'kaiti',
    ['楷体', 'KaiTi'],
    `'Kaiti SC', KaiTi, STKaiti, ${SERIF}`,
    'tracking-[0.05em] font-normal antialiased',
  ),
  font(
    'fangsong',
    ['仿宋', 'FangSong'],
    `STFangsong, FangSong, ${SERIF}`,
    'tracking-[0.05em] font-normal antialiased',
  ),
  font(
    'lxgw-wenkai',
    ['霞鹜文楷', 'LXGW WenKai'],
    `'LXGW WenKai', ${SANS}`,
    'tracking-[0.025em] font-normal antialiased',
  ),
]

/** What an author who reads the program in `lang` calls the face in which such a manuscript is set. */
export function nameOfProseFont(
  { id, names }: ProseFont,
  lang: Language,
  manuscript: ProjectLanguage,
): string {
  // Alphabets have a book face of their own.
  if (id === 'source-han-serif' && manuscriptCountsWords(manuscript)) return 'Source Serif'
  return names[lang === 'zh-CN' ? 0 : 1]
}

/** In CSS pixels, as text, the way they are stored. */
export const PROSE_FONT_SIZES = ['14', '15', '16', '17', '18', '20', '22', '24'] as const

/** How prose is set. The reading preferences alone decide; the size of the interface changes nothing here. */
export function editorTypography(
  fontFamily: string,
  fontSize: string,
): { style: CSSProperties; className: string } {
  const chosen = PROSE_FONTS.find(({ id }) => id === fontFamily) ?? PROSE_FONTS[0]
  return {
    style: {
      fontFamily: chosen?.family,
      fontSize: `${fontSize}px`,
      lineHeight: '1.75',
      boxSizing: 'border-box',
    },
    // Letters of an alphabet stand closer than characters.
    className: cn(chosen?.className, '[&:not(:lang(zh),:lang(ja))]:tracking-[0em]'),
  }
}
