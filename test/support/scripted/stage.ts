/** The world outside the application, played: scripted seats behind every vendor, and their pages on the sites. */
import type { WindowBridge } from '../../../src/shared/ipc/window-bridge'
import { LANGUAGES } from '../../../src/shared/question/vocabulary'
import type { SeatVendor } from '../../../src/shared/seats/seat-providers'
import { articlePage, startSites } from '../servers/sites'
import { startVendors } from '../servers/vendors'
import { Script, type Staging } from './seats'
import { storyIn } from './story'

export async function startStage(staging: Staging) {
  const [vendors, sites] = await Promise.all([startVendors(), startSites()])
  for (const { url, title, text } of LANGUAGES.flatMap((language) => storyIn(language).pages)) {
    sites.serve(url, articlePage({ title, paragraphs: text.split('\n') }))
  }
  const script = new Script(staging)
  script.playAt(vendors)
  return {
    vendors,
    sites,
    script,
    /** Leads an application here. */
    env: { KESTRANE_E2E_VENDOR_ORIGIN: vendors.origin, ...sites.env },
    close: async () => void (await Promise.all([vendors.close(), sites.close()])),
  }
}

/** The keys are made up; the stand-in vendors take any. */
export async function giveKeysAndConsent(
  invoke: WindowBridge['invoke'],
  vendors: readonly SeatVendor[],
): Promise<void> {
  const { copyVersion, providers } = await invoke('consent.status', {})
  for (const provider of vendors) {
    const epoch = providers.find((each) => each.provider === provider)?.epoch ?? 0
    await invoke('consent.accept', { provider, copyVersion, epoch })
    await invoke('credentials.set', { provider, value: `sk-test-${provider}-0123456789` })
  }
}
