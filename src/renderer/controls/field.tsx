/** Where the user types a value or picks one from a list, and the line that says what is wrong with it. */
import { ChevronDown } from 'lucide-react'
import type { ComponentProps } from 'react'
import { classNames } from './class-names'
import { Icon } from './icon'
import './field.css'

type FieldProps = ComponentProps<'input'> & {
  /** The id of the `FieldError` that is showing for this field. */
  readonly errorId?: string
}

export function Field({ errorId, className, ...rest }: FieldProps) {
  return (
    <input
      className={classNames('field', className)}
      aria-invalid={errorId !== undefined}
      aria-describedby={errorId}
      {...rest}
    />
  )
}

export function FieldError(props: Pick<ComponentProps<'p'>, 'id' | 'children'>) {
  return <p className="note is-bad" role="alert" {...props} />
}

export function Select({ className, ...rest }: ComponentProps<'select'>) {
  return (
    <span className={classNames('select', className)}>
      <select className="field" {...rest} />
      <Icon of={ChevronDown} />
    </span>
  )
}
