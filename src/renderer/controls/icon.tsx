/** A drawn sign in the text's colour. It never speaks: the words beside it, or its button's label, do. */
import type { LucideIcon } from 'lucide-react'
import { classNames } from './class-names'
import './icon.css'

export function Icon({ of: Drawing, className }: { readonly of: LucideIcon; readonly className?: string }) {
  return <Drawing className={classNames('icon', className)} strokeWidth={1.75} aria-hidden />
}
