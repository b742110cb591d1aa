import { useNavigate, useSearch } from '@tanstack/react-router'
import { useEffect, useState } from 'react'
import { useSettled } from '../../shell/index.ts'

/** What the author looks for in a list. The address has it once they pause, and then the list follows. */
export function useListQuery() {
  const navigate = useNavigate()
  const { researchQuery: query = '' } = useSearch({ from: '/references' })
  const [text, setText] = useState(query)
  const settled = useSettled(text.trim(), 250)
  const [known, setKnown] = useState(query)
  if (query !== known) {
    setKnown(query)
    // Another link to this page has other words, or none.
    if (query !== settled) setText(query)
  }
  useEffect(() => {
    void navigate({
      to: '/references',
      // Another query has other pages.
      search: (before) => {
        if ((before.researchQuery ?? '') === settled) return before
        const { libraryPage: _page, templatePages: _pages, ...rest } = before
        return { ...rest, researchQuery: settled || undefined }
      },
      replace: true,
    })
  }, [settled, navigate])
  return { text, setText, query }
}
