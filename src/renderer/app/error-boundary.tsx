/** When drawing the window fails, a screen that says so takes its place. The only way on is a reload. */
import { Component, type ReactNode } from 'react'
import { messageOf } from '../../shared/basics/message-of'
import { Button } from '../controls/button'
import { Chevron } from '../controls/fold'
import { i18n } from '../texts/i18n'
import { diagnosticText } from './diagnostic-text'
import './error-boundary.css'

type Caught = { readonly message?: string }

export class ChatErrorBoundary extends Component<{ readonly children: ReactNode }, Caught> {
  override state: Caught = {}

  static getDerivedStateFromError(error: unknown): Caught {
    return { message: messageOf(error) }
  }

  override render() {
    const { message } = this.state
    return message === undefined ? this.props.children : <ErrorScreen message={message} />
  }
}

/** Takes its texts without a hook, so that it leans on as little as possible of what may have failed. */
function ErrorScreen({ message }: { readonly message: string }) {
  return (
    <div className="error-screen" role="alert">
      <div className="sheet">
        <div className="column">
          <h1>{i18n.t('rendererError.title')}</h1>
          <p>{i18n.t('rendererError.body')}</p>
          <details>
            <summary>
              <Chevron />
              {i18n.t('rendererError.diagnostic')}
            </summary>
            <pre>{diagnosticText(message || i18n.t('rendererError.unknown'))}</pre>
          </details>
          <Button look="primary" onClick={() => location.reload()}>
            {i18n.t('rendererError.reload')}
          </Button>
        </div>
      </div>
    </div>
  )
}
