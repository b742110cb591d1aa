import { createRoot } from 'react-dom/client'
import '../kit/page.css'
import { Gallery } from './gallery.tsx'

const root = document.getElementById('root')
if (!root) throw new Error('The gallery page has no root element')
createRoot(root).render(<Gallery />)
