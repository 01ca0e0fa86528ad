/** The page's entry. */
// First, so that the ground comes before the components' own styles in the one style sheet.
import './styles/base.css'

import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { App } from './app/app'
import { ChatErrorBoundary } from './app/error-boundary'
import { loadParts } from './later/use-parts'
import { applyThemeOfAddress } from './state/appearance'

applyThemeOfAddress()

const root = document.getElementById('root')
if (root !== null) {
  // Within this script, so that the first frame is not an empty one.
  flushSync(() =>
    createRoot(root).render(
      <ChatErrorBoundary>
        <App />
      </ChatErrorBoundary>,
    ),
  )
  void loadParts()
}
