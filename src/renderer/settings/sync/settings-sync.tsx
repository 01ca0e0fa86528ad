/** The sync section of the settings: the switch, the state that the main process reports, and what is synced. */
import { useState } from 'react'
import { useFocusKept } from '../../controls/behaviour/use-focus-kept'
import { Button, LinkButton } from '../../controls/button'
import { Fold, FoldRow } from '../../controls/fold'
import { Notice } from '../../controls/notice'
import { ToggleRow } from '../../controls/setting-row'
import { AcceptConfirmation, EnableConfirmation } from './confirmations'
import { describeSync, type FormatTime, formatSyncTime } from './describe-sync'
import { type SyncClient, windowSyncClient } from './sync-client'
import { useSyncCopy } from './sync-copy'
import { SyncStatus } from './sync-status'
import { useAcceptHold } from './use-accept-hold'
import { useSyncStatus } from './use-sync-status'
import './settings-sync.css'

/**
 * Left out, these fall back to the window's client and the locale's format.
 */
type SettingsSyncProps = { readonly client?: SyncClient; readonly formatTime?: FormatTime }

/**
 * `useSyncStatus` supplies the latest status, `describeSync` turns it into rows, and the controls
 * follow those rows. Actions go through `run`, so the switch moves when a status reports the
 * change and not on the click. Until the first status arrives, `view` and `rows` are undefined and
 * only the switch, the status lines and the scope text are shown.
 */
export function SettingsSync({ client = windowSyncClient, formatTime = formatSyncTime }: SettingsSyncProps) {
  const text = useSyncCopy()
  const status = useSyncStatus(client)
  const { view, frozen, run } = status
  const rows = view && describeSync(view)
  // `held` blocks a second accept until the state changes or the time is up; in the latter case
  // the callback tells the user that nothing has changed. The hold goes by the client, so it
  // outlasts this component.
  const { held, hold } = useAcceptHold(client, view, () => status.setNotice('sync.accept.stillChanged'))
  // Comparing with `false` keeps the question shut while there is no status yet. A locked switch
  // or sync turning on closes it too.
  const [enabling, setEnabling] = useQuestion(rows?.checked === false && !rows.switchLocked)
  const [accepting, setAccepting] = useQuestion(rows?.accept === true)
  useFocusKept(status.acting)

  // The question is closed before the request starts. The second function compares the answer with
  // the wish: asked for `false` and answered `enabled: true`, it returns `sync.switch.notApplied`
  // as the notice; null means that there is nothing to tell.
  function setEnabled(enabled: boolean): void {
    setEnabling(false)
    void run(
      () => client.setEnabled(enabled),
      (answer) => (answer.enabled === enabled ? null : 'sync.switch.notApplied'),
    )
  }

  function accept(): void {
    // The hold is taken before the request goes out, and a refusal ends here, so a second
    // confirmation sends nothing.
    if (!hold()) return
    setAccepting(false)
    // No check of the answer is passed, because the account state may still read `accountChanged`
    // right after the request. The hold watches the later statuses instead.
    void run(() => client.acceptAccount())
  }

  // Turning on only opens the question, while turning off acts at once. `SyncStatus` stays in
  // place after a failed refresh and shows the earlier reading, with its buttons disabled by
  // `frozen`.
  return (
    <div className="stack">
      <div className="card">
        <ToggleRow
          title={text('sync.switch.title')}
          description={text('sync.switch.hintShort')}
          on={rows?.checked ?? false}
          disabled={frozen || rows?.switchLocked === true}
          onChange={(on) => (on ? setEnabling(true) : setEnabled(false))}
        />
      </div>
      {enabling && (
        <EnableConfirmation
          disabled={frozen}
          onConfirm={() => setEnabled(true)}
          onCancel={() => setEnabling(false)}
        />
      )}
      <StatusLines status={status} />
      {view && rows && (
        <SyncStatus view={view} formatTime={formatTime}>
          {rows.syncNow !== 'hidden' && (
            <Button disabled={frozen || rows.syncNow === 'off'} onClick={() => run(() => client.syncNow())}>
              {text('sync.action.syncNow')}
            </Button>
          )}
          {rows.accept && (
            <Button disabled={frozen || held} onClick={() => setAccepting(true)}>
              {text('sync.action.accept')}
            </Button>
          )}
        </SyncStatus>
      )}
      {view && accepting && (
        <AcceptConfirmation
          pending={view.pending}
          disabled={frozen || held}
          onConfirm={accept}
          onCancel={() => setAccepting(false)}
        />
      )}
      {held && <Notice role="status">{text('sync.accept.sent')}</Notice>}
      <SyncScope />
    </div>
  )
}

/** Whether a confirmation is open. It closes for good once what it asks about is no longer possible. */
function useQuestion(possible: boolean): readonly [boolean, (open: boolean) => void] {
  const [open, setOpen] = useState(false)
  // Setting state while rendering makes React run the component again at once. It cannot loop,
  // since `open` is false in the next pass. Without it, a question hidden by one status would
  // reappear when a later one makes it possible again.
  if (open && !possible) setOpen(false)
  // Covers the pass in which `open` is still true although the question has become impossible.
  return [open && possible, setOpen]
}

/**
 * "Loading" shows only before the first reading and gives way to the failure text. That text
 * depends on whether an older status is there to be shown below. A failed read and an action's
 * notice are separate and can both be visible.
 */
function StatusLines({ status }: { readonly status: ReturnType<typeof useSyncStatus> }) {
  const text = useSyncCopy()
  const { view, readFailed, acting, notice, retry } = status
  return (
    <>
      {view === undefined && !readFailed && <Notice role="status">{text('sync.status.loading')}</Notice>}
      {readFailed && (
        <Notice tone="warn" role="alert">
          {text(view === undefined ? 'sync.status.readFailed' : 'sync.status.refreshFailed')}{' '}
          <LinkButton disabled={acting} onClick={retry}>
            {text('sync.action.retry')}
          </LinkButton>
        </Notice>
      )}
      {acting && <Notice role="status">{text('sync.action.working')}</Notice>}
      {notice !== null && (
        <Notice tone="warn" role="alert">
          {text(notice)}
        </Notice>
      )}
    </>
  )
}

/**
 * Shown in this order. The first two are also the text of the question before turning on, so a
 * change to them changes both places. `as const` keeps the literal keys that `text` accepts.
 */
const SCOPE_KEYS = [
  'sync.switch.hint',
  'sync.scope.kept',
  'sync.scope.limits',
  'sync.scope.attachments',
  'sync.scope.stem',
  'sync.scope.concurrent',
] as const

function SyncScope() {
  const text = useSyncCopy()
  // Kept here, so the fold is closed again whenever the section is opened anew.
  const [open, setOpen] = useState(false)
  return (
    <Fold
      className="sync-scope"
      open={open}
      onOpen={setOpen}
      row={<FoldRow title={text('sync.scope.title')} />}
    >
      {SCOPE_KEYS.map((key) => (
        <p key={key}>{text(key)}</p>
      ))}
    </Fold>
  )
}
