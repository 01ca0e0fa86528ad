/** The block of the settings that starts an export or a clear of all data. The main process does the asking. */
import { type DataCopyKey, dataCopy } from '../../../shared/data-copy'
import { useFocusKept } from '../../controls/behaviour/use-focus-kept'
import { Button } from '../../controls/button'
import { Notice } from '../../controls/notice'
import { SettingGroup } from '../../controls/setting-row'
import { useLanguage } from '../../texts/i18n'
import { onThisDevice } from '../../texts/labels/platform'
import { type DataClient, windowDataClient } from './data-client'
import { isGoodNews } from './data-messages'
import { useDataRuns } from './use-data-runs'
import './settings-data-control.css'

/**
 * The state of a run is looked up by the `client` object. Pass the same object from render to
 * render and from mount to mount; a new one would start with no run and no message.
 */
export function SettingsDataControl({ client = windowDataClient }: { readonly client?: DataClient }) {
  const language = useLanguage()
  // Serves the texts without counts. The message of an ended run goes to `dataCopy` itself,
  // because it may carry params.
  const text = (key: DataCopyKey) => onThisDevice(dataCopy(key, language))
  // A restart to come disables both buttons, but a stuck clear leaves the export usable. When an
  // export runs in that state, two lines stand together: the one for the work, and the stuck text
  // to which `message` falls back.
  const { working, end, message, exportAll, clearAll } = useDataRuns(client)
  useFocusKept(working)

  return (
    <SettingGroup title={text('ui.title')} description={text('ui.description')}>
      <div className="card" aria-busy={working}>
        <div className="setting">
          <div className="setting__words note">{text('ui.export.hint')}</div>
          <Button disabled={working || end === 'restarting'} onClick={exportAll}>
            {text('ui.export.button')}
          </Button>
        </div>
        <div className="setting">
          <div className="setting__words note">{text('ui.clear.hint')}</div>
          <Button className="data-control__clear" disabled={working || end !== undefined} onClick={clearAll}>
            {text('ui.clear.button')}
          </Button>
        </div>
      </div>
      {working && (
        <Notice className="data-control__line" role="status" ref={bringIntoView}>
          {text('ui.working')}
        </Notice>
      )}
      {message !== undefined && (
        <Notice
          className="data-control__line"
          role="status"
          ref={bringIntoView}
          {...(!isGoodNews(message) && { tone: 'warn' })}
        >
          {dataCopy(message.key, language, message.params)}
        </Notice>
      )}
    </SettingGroup>
  )
}

/** The block is the last of its page, so a new line would appear below the window's edge. */
function bringIntoView(line: HTMLElement | null): void {
  // React passes null when the line goes away. With 'nearest' a line already in view does not move
  // the page. The function stands outside the component so that its identity stays the same; a new
  // ref function at each render would be called, and would scroll, each time.
  line?.scrollIntoView({ block: 'nearest' })
}
