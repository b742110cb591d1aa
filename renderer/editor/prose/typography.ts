import type { CSSProperties } from 'react'
import { cn } from '../../shell/index.ts'

interface ProseFont {
  id: string
  /** As the authors of that language call the face. */
  name: string
  family: string
  className: string
}

const SERIF = 'var(--font-family-manuscript)'
/**
 * Chinese dashes and quotes are as wide as its characters, which the system's face may not know. The marks bring
 * their own comma: were the system's face named twice in a row, the browser would not load all of the next ones.
 */
const SANS = 'var(--prose-marks,) system-ui, var(--font-family-body)'

const font = (id: string, name: string, family: string, className: string): ProseFont => ({
  id,
  name,
  family,
  className,
})

/** The faces an author may write in, the first one to begin with. */
export const PROSE_FONTS: readonly ProseFont[] = [
  font('system-ui', 'System UI', SANS, 'tracking-normal font-normal'),
  font('source-han-serif', '思源宋体', SERIF, 'tracking-[0.05em] font-medium'),
  font(
    'source-han-sans',
    '思源黑体',
    `'Source Han Sans SC', 'Noto Sans SC Variable', ${SANS}`,
    'tracking-[0.025em] font-normal',
  ),
  font(
    'microsoft-yahei',
    '微软雅黑',
    `'Microsoft YaHei', ${SANS}`,
    'tracking-normal font-normal antialiased',
  ),
  font('pingfang-sc', '苹方', `'PingFang SC', ${SANS}`, 'tracking-[0.025em] font-normal antialiased'),
  font('kaiti', '楷体', `'Kaiti SC', KaiTi, STKaiti, ${SERIF}`, 'tracking-[0.05em] font-normal antialiased'),
  font('fangsong', '仿宋', `STFangsong, FangSong, ${SERIF}`, 'tracking-[0.05em] font-normal antialiased'),
  font('lxgw-wenkai', '霞鹜文楷', `'LXGW WenKai', ${SANS}`, 'tracking-[0.025em] font-normal antialiased'),
]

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
    className: cn(chosen?.className, '[&:not(:lang(zh),:lang(ja))]:tracking-normal'),
  }
}
