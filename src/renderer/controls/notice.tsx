/** A tinted line beside its cause: red when an action failed, amber when something is missing or unchecked. */
import type { ComponentProps } from 'react'
import { classNames } from './class-names'
import './notice.css'

type NoticeProps = ComponentProps<'p'> & { readonly tone?: 'warn' | 'bad' }

/** A red notice is announced as an alert; any other only when it is given a role. */
export function Notice({ tone, className, ...rest }: NoticeProps) {
  return (
    <p
      className={classNames('notice', tone && `is-${tone}`, className)}
      role={tone === 'bad' ? 'alert' : undefined}
      {...rest}
    />
  )
}
