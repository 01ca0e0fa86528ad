/** The panel beside the answers that tells how one of them was reached. In a narrow room it is a drawer. */
import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import type { QuestionView } from '../../../shared/question/view'
import { Button } from '../../controls/button'
import { classNames } from '../../controls/class-names'
import { Icon } from '../../controls/icon'
import { withPlainReferences } from '../../selectors/plain-references'
import { currentVersion } from '../../selectors/version'
import { useTranslation } from '../../texts/i18n'
import { Changes } from './changes'
import { Disputes } from './disputes'
import type { VersionProps } from './parts'
import { openMatters, type SectionName, sectionStatus, sectionsOf } from './sections'
import { ChatSources } from './sources/chat-sources'
import { Summary } from './summary'
import { ChatBasisUsage } from './usage/basis-usage'
import { useOpenSections } from './use-open-sections'
import './basis-panel.css'

type Props = {
  readonly view: QuestionView
  readonly focusSource: string | null
  /** Changes whenever the user follows a source, also the same one again. */
  readonly followed?: number | undefined
  /** Whose answer to tell of, in place of the newest. */
  readonly questionVersion?: number | undefined
  readonly drawer?: boolean
  readonly onClose?: () => void
}

/**
 * Chooses the version to tell of and draws the frame around it. What is open inside is the state
 * of PanelSections, which is a component of its own so that a key can reset it.
 */
export function ChatBasisPanel({
  view: saved,
  focusSource,
  followed = 0,
  questionVersion,
  drawer = false,
  onClose,
}: Props) {
  const { t } = useTranslation()
  // Done before the versions are looked up, so `newest` and `version` come from the same view and
  // can be compared by identity in the heading.
  const view = withPlainReferences(saved)
  const newest = currentVersion(view)
  // A number that is not given, or that no version has, falls back to the newest.
  const version = view.versions.find(({ snapshot }) => snapshot.questionVersion === questionVersion) ?? newest
  // A question without any version draws nothing. The return stands after the hook, so the order
  // of hooks is the same on each render.
  if (version === undefined) return null
  return (
    <aside className={classNames('chat-panel', drawer && 'chat-drawer')} aria-label={t('chat.panel.title')}>
      <header className="chat-panel__head">
        <h2>{t('chat.panel.title')}</h2>
        <span className="is-muted">
          {version === newest
            ? t('chat.panel.sub')
            : t('chat.answer.title.finalVersion', { n: version.snapshot.questionVersion })}
        </span>
        {drawer && (
          <Button look="quiet" small onClick={onClose}>
            {t('chat.panel.close')}
          </Button>
        )}
      </header>
      {/* Another question starts with the usual sections open; another answer keeps the user's choice. */}
      <PanelSections
        key={view.questionId}
        view={view}
        version={version}
        focus={focusSource}
        followed={followed}
      />
    </aside>
  )
}

type SectionsProps = VersionProps & { readonly focus: string | null; readonly followed: number }

function PanelSections({ view, version, focus, followed }: SectionsProps) {
  const { t } = useTranslation()
  const { questionVersion: n } = version.snapshot
  // The second argument names one act of following a source: source S2 of version 1, followed for
  // the third time, gives "1.S2.3". It changes with any of the three parts, and stays null without
  // a focus, so an ordinary render does not look like a new request to open the sources.
  const { open, toggle } = useOpenSections(
    openMatters(view, version).count > 0,
    focus && `${n}.${focus}.${followed}`,
  )
  // These are only elements, and creating one does not run its component. A body is rendered when
  // its section is open, so a closed one costs little.
  const bodies: Record<SectionName, ReactNode> = {
    summary: <Summary view={view} version={version} />,
    disputes: <Disputes view={view} version={version} />,
    // The key brings a source into view again when it is followed again, or from another answer.
    sources: <ChatSources key={`${n}.${followed}`} view={view} version={version} focus={focus} />,
    changes: <Changes view={view} />,
    usage: <ChatBasisUsage view={view} version={version} />,
  }
  return (
    <div className="chat-panel__scroll">
      {sectionsOf(view).map((name) => {
        const status = sectionStatus(t, name, view, version)
        // Closing a section unmounts its body, so state held inside it is lost, while the head and
        // its status stay in view.
        const isOpen = open.includes(name)
        return (
          <section key={name} data-section={name}>
            <button type="button" className="panel-head" aria-expanded={isOpen} onClick={() => toggle(name)}>
              <b>{t(`chat.panel.sec.${name}`)}</b>{' '}
              <span className={classNames(status.flagged && 'is-warn')}>{status.text}</span>
              <Icon of={ChevronRight} className="chevron" />
            </button>
            {isOpen && <div className="panel-body">{bodies[name]}</div>}
          </section>
        )
      })}
    </div>
  )
}
