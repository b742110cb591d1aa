import { createRoot } from 'react-dom/client'
import { loadChineseFaces } from '../kit/index.ts'
import '../kit/page.css'
import { Gallery } from './gallery.tsx'

// One section compares them with the others.
await loadChineseFaces()
const root = document.getElementById('root')
if (!root) throw new Error('The gallery page has no root element')
createRoot(root).render(<Gallery />)
