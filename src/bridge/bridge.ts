/** The bridge script: runs before the page's own scripts and gives the page its one object. */
import { BRIDGE_NAME } from '../shared/product'
import { createWindowBridge, type ShellBridge } from './window-bridge'

declare const shellBridge: ShellBridge

shellBridge.expose(
  BRIDGE_NAME,
  createWindowBridge(shellBridge, () => document.documentElement.lang),
)
