import type { TokenValue } from './token-value.ts'

/** The colours of Larkspindle: a desk, one sheet of paper, one ink. Pairs are [light, dark]. */
export const colors = {
  // Surfaces: the desk, the sheet, what floats above it
  '--color-background-body': ['#EBEDE9', '#101516'],
  '--color-background-surface': ['#FBFCFA', '#191F20'],
  '--color-background-card': ['#FBFCFA', '#191F20'],
  '--color-background-popover': ['#FEFEFE', '#232B2D'],
  '--color-background-inverted': ['#26323A', '#DEE1DB'],
  '--color-background-muted': ['rgb(25 36 44 / 0.05)', 'rgb(222 225 219 / 0.06)'],
  '--color-background-gray': ['rgb(25 36 44 / 0.09)', 'rgb(222 225 219 / 0.12)'],
  '--color-background-raised': ['#FBFCFA', '#434B4B'],

  // Text and icons
  '--color-text-primary': ['#19242C', '#DEE1DB'],
  '--color-text-secondary': ['#4C595E', '#ABB5B3'],
  '--color-text-disabled': ['#7E8889', '#616B6C'],
  '--color-text-accent': 'var(--color-accent)',
  '--color-text-inverted': ['#F2F4EF', '#1B2326'],
  '--color-icon-primary': ['#19242C', '#DEE1DB'],
  '--color-icon-secondary': ['#4C595E', '#ABB5B3'],
  '--color-icon-disabled': ['#7E8889', '#616B6C'],
  '--color-icon-accent': 'var(--color-accent)',
  '--color-on-dark': ['#FBFCFA', '#FBFCFA'],

  // Ink: the one accent
  '--color-accent': ['#274F83', '#93BAE3'],
  '--color-on-accent': ['#FBFCF9', '#0D1D32'],
  '--color-accent-muted': [
    'rgb(from var(--color-accent) r g b / .13)',
    'rgb(from var(--color-accent) r g b / .2)',
  ],

  // Neutral fills, lines and overlays
  '--color-neutral': ['rgb(25 36 44 / 0.07)', 'rgb(222 225 219 / 0.1)'],
  '--color-border': ['rgb(25 36 44 / 0.11)', 'rgb(222 225 219 / 0.11)'],
  '--color-border-emphasized': ['#7E8985', '#6D7979'],
  '--color-overlay': ['rgb(25 36 44 / 0.32)', 'rgb(5 9 10 / 0.6)'],
  '--color-overlay-hover': ['rgb(25 36 44 / 0.045)', 'rgb(255 255 255 / 0.05)'],
  '--color-overlay-pressed': ['rgb(25 36 44 / 0.09)', 'rgb(255 255 255 / 0.09)'],
  '--color-skeleton': ['rgb(25 36 44 / 0.08)', 'rgb(222 225 219 / 0.09)'],
  '--color-track': ['rgb(25 36 44 / 0.14)', 'rgb(222 225 219 / 0.17)'],
  '--color-shadow': ['rgb(15 28 34 / 0.14)', 'rgb(0 0 0 / 0.5)'],
  '--color-tint-hover': ['black', 'white'],

  // Status: always with an icon and words
  '--color-error': ['#A63129', '#E98C80'],
  '--color-on-error': ['#FBFCFA', '#301714'],
  '--color-error-muted': [
    'rgb(from var(--color-error) r g b / .09)',
    'rgb(from var(--color-error) r g b / .13)',
  ],
  '--color-warning': ['#E8B458', '#E5B975'],
  '--color-on-warning': ['#362207', '#2A1D07'],
  '--color-warning-muted': [
    'rgb(from var(--color-warning) r g b / .09)',
    'rgb(from var(--color-warning) r g b / .13)',
  ],
  '--color-success': ['#2C6245', '#8ECFA9'],
  '--color-on-success': ['#FBFCFA', '#0C2518'],
  '--color-success-muted': [
    'rgb(from var(--color-success) r g b / .09)',
    'rgb(from var(--color-success) r g b / .13)',
  ],
  '--color-text-error': 'var(--color-error)',
  '--color-text-success': 'var(--color-success)',
  '--color-text-warning': ['#86581D', '#E5B975'],

  // Badge hues
  '--color-background-blue': ['#E1EAF6', '#2A3440'],
  '--color-text-blue': ['#344E72', '#B7D0F2'],
  '--color-background-cyan': ['#DDEDF3', '#24363D'],
  '--color-text-cyan': ['#195569', '#A8D6E9'],
  '--color-background-green': ['#E1EDE3', '#2A372C'],
  '--color-text-green': ['#305739', '#B5D8BB'],
  '--color-background-orange': ['#F4E7DE', '#3E2F26'],
  '--color-text-orange': ['#6A4327', '#EBC5AC'],
  '--color-background-pink': ['#F4E5EB', '#3D2E35'],
  '--color-text-pink': ['#693D52', '#EBC0D3'],
  '--color-background-purple': ['#EDE6F4', '#362F3D'],
  '--color-text-purple': ['#57436A', '#D8C5EA'],
  '--color-background-red': ['#F6E5E2', '#3F2E2B'],
  '--color-text-red': ['#6E3E38', '#F0C1BA'],
  '--color-background-teal': ['#DCEEEC', '#233735'],
  '--color-text-teal': ['#0F5954', '#A5DAD4'],
  '--color-background-yellow': ['#EEE9DC', '#383324'],
  '--color-text-yellow': ['#5A4C1C', '#DACDA5'],
} satisfies Record<string, TokenValue>
