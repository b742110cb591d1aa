/** The parts of a report in their order, with the headings under which the whole report is handed on as one text. */
export const REPORT_SECTIONS = [
  { key: 'positioning', 'zh-CN': '定位', 'en-US': 'Positioning' },
  { key: 'opening', 'zh-CN': '开篇', 'en-US': 'Opening' },
  { key: 'readerPayoff', 'zh-CN': '读者回报', 'en-US': 'Payoff' },
  { key: 'differentiation', 'zh-CN': '差异', 'en-US': 'Difference' },
  { key: 'worldbuilding', 'zh-CN': '世界', 'en-US': 'World' },
  { key: 'characters', 'zh-CN': '人物', 'en-US': 'Characters' },
  { key: 'plot', 'zh-CN': '情节', 'en-US': 'Plot' },
  { key: 'prose', 'zh-CN': '文字', 'en-US': 'Prose' },
  { key: 'recipe', 'zh-CN': '写法', 'en-US': 'Recipe' },
] as const

export type ReportSectionKey = (typeof REPORT_SECTIONS)[number]['key']

export const REPORT_SECTION_KEYS = REPORT_SECTIONS.map(({ key }) => key)

/** What a note or a reader can mean: one section, or the report as a whole. */
export const REPORT_PLACES = ['body', ...REPORT_SECTION_KEYS] as const
export type ReportPlace = (typeof REPORT_PLACES)[number]
