/** The page's entry. */
// First, so that the ground comes before the components' own styles in the one style sheet.
import './styles/base.css'

import { createRoot } from 'react-dom/client'
import { App } from './app/app'
import { ChatErrorBoundary } from './app/error-boundary'
import { applyThemeOfAddress } from './state/appearance'

applyThemeOfAddress()

const root = document.getElementById('root')
if (root !== null) {
  createRoot(root).render(
    <ChatErrorBoundary>
      <App />
    </ChatErrorBoundary>,
  )
}
