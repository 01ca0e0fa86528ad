/** The window's buttons. */
import type { LucideIcon } from 'lucide-react'
import type { ComponentProps } from 'react'
import { classNames } from './class-names'
import { Icon } from './icon'
import './button.css'

type ButtonProps = ComponentProps<'button'> & {
  /** Primary is the one way forward, quiet is for bars and feet, danger only confirms deleting. */
  readonly look?: 'plain' | 'primary' | 'quiet' | 'danger'
  readonly small?: boolean
}

export function Button({ look = 'plain', small = false, className, ...rest }: ButtonProps) {
  const classes = classNames('button', `button--${look}`, small && 'button--small', className)
  return <button type="button" className={classes} {...rest} />
}

type IconButtonProps = Omit<ButtonProps, 'children'> & { readonly icon: LucideIcon; readonly label: string }

/** A square button that shows only a sign; the label is its spoken name and its tooltip. */
export function IconButton({ icon, label, className, ...rest }: IconButtonProps) {
  return (
    <Button
      look="quiet"
      className={classNames('button--icon', className)}
      aria-label={label}
      title={label}
      {...rest}
    >
      <Icon of={icon} />
    </Button>
  )
}

/** An action inside a sentence. */
export function LinkButton({ className, ...rest }: ComponentProps<'button'>) {
  return <button type="button" className={classNames('chat-link', className)} {...rest} />
}
