/** What settings are laid out in: a titled group, and its rows of a name, a description and a control. */
import { createContext, type ReactNode, useContext, useId } from 'react'
import { classNames } from './class-names'
import { Switch } from './switch'
import './setting-row.css'

type Described = { readonly title: string; readonly description?: ReactNode }

const InGroup = createContext(false)

export function SettingGroup({ title, description, children }: Described & { readonly children: ReactNode }) {
  const titleId = useId()
  return (
    <section className="stack" aria-labelledby={titleId}>
      <header className="setting-group__head">
        <h3 id={titleId}>{title}</h3>
        <p className="note">{description}</p>
      </header>
      <InGroup value>{children}</InGroup>
    </section>
  )
}

type SettingRowProps = Described & {
  /** The control. A paragraph among the children takes a line of its own under the row. */
  readonly children: ReactNode
  /** False for a row that shares a card with others. */
  readonly card?: boolean
  readonly className?: string
  readonly busy?: boolean
}

export function SettingRow({ title, description, children, card = true, className, busy }: SettingRowProps) {
  const Title = useContext(InGroup) ? 'h4' : 'h3'
  const row = (
    <div className={classNames('setting', className)} aria-busy={busy}>
      <div className="setting__words">
        <Title>{title}</Title>
        {description !== undefined && <p className="note">{description}</p>}
      </div>
      {children}
    </div>
  )
  return card ? <div className="card">{row}</div> : row
}

type ToggleRowProps = Described & {
  readonly on: boolean
  readonly onChange: (on: boolean) => void
  readonly disabled: boolean
}

/** A row with a switch, for a card that the caller draws. */
export function ToggleRow({ title, description, ...control }: ToggleRowProps) {
  return (
    <SettingRow title={title} description={description} card={false} className="setting--toggle">
      <Switch label={title} {...control} />
    </SettingRow>
  )
}
