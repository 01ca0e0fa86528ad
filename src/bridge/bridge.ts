/** The bridge script: runs before the page's own scripts and gives the page its one object. */
import { BRIDGE_NAME } from '../shared/product'
import { withEarlyAnswers } from './early-answers'
import { createWindowBridge, type ShellBridge } from './window-bridge'

declare const shellBridge: ShellBridge

const { invoke, over } = withEarlyAnswers(shellBridge.invoke)
addEventListener('load', over, { once: true })

shellBridge.expose(
  BRIDGE_NAME,
  createWindowBridge({ ...shellBridge, invoke }, () => document.documentElement.lang),
)
