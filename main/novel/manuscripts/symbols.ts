// Old symbol fonts show a sign where the file has a letter: a hero smiles with a "J". By their codes, from 0x20 on.

const SYMBOL = Array.from(
  ' !∀#∃%&∍()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_□αβχδεφγηιϕ' +
    'κλμνοπθρστυϖωξψζ{|}∼□□□□□□□□□□□□□□□□□□□□□□□□□□□□□□□□□□ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝' +
    '∂•÷≠≡≈…□□↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓⋄〈®©™∑□□□□□□□□□□□〉∫⌠□⌡□□□□□□□□□',
)
const WINGDINGS = Array.from(
  ' ✎✂✁👓🔔📖🕯☎✆✉✉📪📫📬📭📁📂📄📄📄🗄⌛⌨🖱🖲💻💻💾💾✇✍✍✌👌👍👎☜☞☝☟✋☺😐☹💣☠⚐⚑✈☼💧❄✝✞✝✠✡☪☯ॐ☸♈♉♊♋♌♍♎♏♐♑♒♓&' +
    '&●○■□□❑❒⬧⧫◆❖⬥⌧⍓⌘❀✿❝❞□⓪①②③④⑤⑥⑦⑧⑨⑩⓿❶❷❸❹❺❻❼❽❾❿❧☙❧☙❧☙❧☙·•▪○○○◉◎○▪□✦✦★✶✴✹✵⌖⌖✧⌑□✪' +
    '✰🕐🕑🕒🕓🕔🕕🕖🕗🕘🕙🕚🕛↲↳↰↱↵↴↺↻❧☙❧☙❧☙❧☙❧☙⌫⌦◀➢▲▼➲➲▲▼←→↑↓↖↗↙↘⬅➔⬆⬇⬉⬈⬋⬊⇦⇨⇧⇩⬄⇳⬁⬀⬃⬂▭▫✗✓☒☑',
)

/** Something stands there, and nobody but the font knows what. */
const UNKNOWN = '□'

const FONTS = new Map([
  ['symbol', SYMBOL],
  ['wingdings', WINGDINGS],
])

/** What Word shows for a sign of its own. It may have moved the code into the private ones of Unicode. */
export function symbolOf(font: string, code: number): string {
  const signs = FONTS.get(font.toLowerCase())
  if (signs) return signs[(code & 0xff) - 0x20] ?? UNKNOWN
  return code >= 0x20 && code < 0xd800 ? String.fromCharCode(code) : UNKNOWN
}
