/*
 * Maps genre keys to Japanese labels.
 */
import type { genres as source } from '../zh-CN/genres.ts'

/**
 * The fantasy key reads 仙侠 here, and xianxia reads 仙侠ファンタジー, so translate by the intended genre,
 * not by the English word in the key.
 */
export const genres = {
  'dashboard.genre.xianxia': '仙侠ファンタジー',
  'dashboard.genre.scifiSpace': '宇宙SF',
  'dashboard.genre.cyberpunk': 'サイバーパンク',
  'dashboard.genre.suspenseThriller': 'サスペンス・スリラー',
  'dashboard.genre.urbanFantasy': '現代異能',
  'dashboard.genre.history': '歴史',
  'dashboard.genre.ancientRomance': '時代物ロマンス',
  'dashboard.genre.adventure': '冒険',
  'dashboard.genre.cthulhu': 'クトゥルフ神話',
  'dashboard.genre.lightNovel': 'ライトノベル',
  'dashboard.genre.custom': 'カスタム',
  'dashboard.genre.fantasy': '仙侠',
  'dashboard.genre.scifi': 'SF',
  'dashboard.genre.mystery': 'サスペンス',
  'dashboard.genre.urban': '現代',
  'dashboard.genre.romance': 'ロマンス',
} satisfies Record<keyof typeof source, string>
