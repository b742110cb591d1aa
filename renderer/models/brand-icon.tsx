import { Box } from 'lucide-react'
import type { ReactNode } from 'react'
import claude from './logos/claude.svg'
import deepseek from './logos/deepseek.svg'
import gemini from './logos/gemini.svg'
import glm from './logos/glm.svg'
import grok from './logos/grok.svg'
import kimi from './logos/kimi.svg'
import minimax from './logos/minimax.svg'
import museSpark from './logos/muse-spark.svg'
import nvidia from './logos/nvidia.svg'
import openai from './logos/openai.svg'
import qwen from './logos/qwen.svg'
import xiaomiMimo from './logos/xiaomi-mimo.svg'

interface Brand {
  name: string
  logo: string
  /** In the name of the model, or where it has none, of its provider. */
  isIdentity?: RegExp
  /** In either of them, or in the model's name alone. */
  isNamed?: RegExp
  isModel?: RegExp
}

/** The first that fits counts: providers often name a model after the one that it was made from. */
const BRANDS: readonly Brand[] = [
  { name: 'Muse Spark', logo: museSpark, isIdentity: /muse[\s_-]*spark/ },
  { name: 'Xiaomi MiMo', logo: xiaomiMimo, isIdentity: /(?:^|[\s/_.-])mimo|xiaomi|小米/ },
  { name: 'NVIDIA', logo: nvidia, isIdentity: /nvidia|nemotron/ },
  { name: 'DeepSeek', logo: deepseek, isNamed: /deepseek/ },
  { name: 'Qwen', logo: qwen, isNamed: /qwen|qianwen/, isModel: /tongyi/ },
  { name: 'MiniMax', logo: minimax, isNamed: /minimax/, isModel: /abab/ },
  { name: 'OpenAI', logo: openai, isNamed: /gpt|openai/ },
  { name: 'GLM', logo: glm, isNamed: /glm|zhipu/ },
  { name: 'Kimi', logo: kimi, isNamed: /kimi|moonshot/ },
  { name: 'Claude', logo: claude, isNamed: /claude|anthropic/ },
  { name: 'NVIDIA', logo: nvidia, isNamed: /nemotron|nvidia/ },
  { name: 'Gemini', logo: gemini, isNamed: /gemini|google/ },
  { name: 'Grok', logo: grok, isNamed: /grok|xai/ },
]

export function findBrand(name: string, modelName: string, type = ''): Brand | undefined {
  const [called, model, kind] = [name, modelName, type].map((text) => text.toLowerCase()) as [
    string,
    string,
    string,
  ]
  return BRANDS.find(
    ({ logo, isIdentity, isNamed, isModel }) =>
      isIdentity?.test(model || called || kind) ||
      isNamed?.test(called) ||
      isNamed?.test(model) ||
      isModel?.test(model) ||
      (logo === deepseek && kind === 'deepseek'),
  )
}

/** Who made a model, in the colour of the text around it. */
export function getBrandIcon(
  name: string,
  modelName: string,
  type?: string,
  otherwise: ReactNode = <Box className="size-4 shrink-0" aria-hidden="true" />,
): ReactNode {
  const brand = findBrand(name, modelName, type)
  if (!brand) return otherwise
  return (
    <span
      role="img"
      aria-label={brand.name}
      title={brand.name}
      className="inline-block size-4 shrink-0 bg-current"
      style={{ mask: `url("${brand.logo}") center / contain no-repeat` }}
    />
  )
}
