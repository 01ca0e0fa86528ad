/** On or off, taking effect at once. */
import type { ComponentProps } from 'react'
import { classNames } from './class-names'
import './switch.css'

type SwitchProps = Omit<ComponentProps<'button'>, 'onChange' | 'onClick'> & {
  /** The spoken name. What is to be seen beside the track goes into the children. */
  readonly label: string
  readonly on: boolean
  readonly onChange: (on: boolean) => void
}

export function Switch({ label, on, onChange, className, children, ...rest }: SwitchProps) {
  return (
    <button
      type="button"
      role="switch"
      className={classNames('switch', on && 'is-on', className)}
      aria-label={label}
      aria-checked={on}
      onClick={() => onChange(!on)}
      {...rest}
    >
      {children}
      <span className="switch__track" />
    </button>
  )
}
