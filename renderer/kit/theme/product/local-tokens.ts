import type { TokenValue } from '../tokens/token-value.ts'

/** What only this application draws: kinds of story assets, marks in the prose, written squares, covers. */
export const localTokens = {
  // The column of prose
  '--prose-size': '16px',
  '--prose-leading': '1.75',
  '--prose-column': '640px',
  '--prose-gap': '0.6em',

  // Kinds of story assets (underlines, dots, icons)
  '--cat-character': ['#7F5E9B', '#BA9DD5'],
  '--cat-location': ['#4E7C4F', '#8FB78F'],
  '--cat-item': ['#2A7A8C', '#77B6C6'],
  '--cat-faction': ['#9A5577', '#D495B2'],
  '--cat-event': ['#4870A5', '#89ADDE'],
  '--cat-rule': ['#3A7C72', '#80B8AE'],
  '--cat-foreshadow': ['#9B5E30', '#D59D77'],
  '--cat-custom': ['#677171', '#A4ADAD'],

  // Marks in the prose
  '--mark-phrasing': 'var(--color-text-secondary)',
  '--mark-finding': ['#C38323', '#DDA652'],
  '--mark-compliance': 'var(--color-error)',
  '--mark-search': ['rgb(226 178 92 / .38)', 'rgb(229 185 117 / .3)'],
  '--mark-flash': 'var(--color-accent-muted)',

  // Written squares, from none to a full day
  '--heat-0': 'var(--color-neutral)',
  '--heat-1': ['#C4CFDB', '#36444F'],
  '--heat-2': ['#95A9C1', '#4F6376'],
  '--heat-3': ['#5E7CA2', '#6E8CA8'],
  '--heat-4': ['#274F83', '#93BAE3'],

  // Cover pigments, top to bottom, for novels without a picture
  '--cover-fantasy': '#8F5F26, #6E2A24',
  '--cover-urban': '#3D6C9C, #2D2F63',
  '--cover-cyberpunk': '#8E3A7C, #1F6476',
  '--cover-mystery': '#25282B, #471A1B',
  '--cover-space': '#34386F, #274F83',
  '--cover-romance': '#A04A59, #995427',
  '--cover-other': '#2B6B67, #274F83',
  '--cover-dim': ['transparent', 'rgb(5 9 10 / .16)'],
} satisfies Record<string, TokenValue>
