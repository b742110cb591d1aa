import type { Mermaid } from 'mermaid'

/** The system's face, and behind it our own for the scripts that it may lack. */
const FONTS = [
  'system-ui',
  ...['SC', 'JP', 'KR', 'Thai'].map((script) => `"Noto Sans ${script} Variable"`),
  'sans-serif',
].join(', ')

/** As wide as their words, which break only where a line would be long. */
const BOXES = { minNodeWidth: 0, wrappingWidth: 200 }

let engine: Promise<Mermaid> | undefined

/** What draws diagrams: it is large, and loads with the first of them. */
export function loadDiagramEngine(): Promise<Mermaid> {
  engine ??= load()
  engine.catch(() => (engine = undefined))
  return engine
}

async function load(): Promise<Mermaid> {
  const { default: mermaid } = await import('mermaid')
  mermaid.initialize({
    startOnLoad: false,
    securityLevel: 'strict',
    suppressErrorRendering: true,
    maxTextSize: 100_000,
    theme: 'base',
    flowchart: {
      useMaxWidth: false,
      diagramPadding: 12,
      nodeSpacing: 32,
      rankSpacing: 48,
      padding: 18,
      curve: 'basis',
      ...BOXES,
    },
    state: BOXES,
    fontFamily: FONTS,
    // Always on a light sheet.
    themeVariables: {
      fontFamily: FONTS,
      fontSize: '14px',
      primaryColor: '#e7eee5',
      mainBkg: '#e7eee5',
      primaryTextColor: '#243c36',
      textColor: '#243c36',
      primaryBorderColor: '#739388',
      secondaryColor: '#f4dfce',
      tertiaryColor: '#e9e1f3',
      lineColor: '#687977',
    },
  })
  return mermaid
}

/** Draws a diagram as SVG. `scratch` is where its texts are measured. */
export async function drawDiagram(source: string, scratch: Element): Promise<string> {
  const [mermaid] = await Promise.all([loadDiagramEngine(), document.fonts.load(`14px ${FONTS}`, source)])
  const { svg } = await mermaid.render(`report-diagram-${crypto.randomUUID()}`, source, scratch)
  return svg
}
