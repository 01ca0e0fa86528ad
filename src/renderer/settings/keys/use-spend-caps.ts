/**
 * The stored spend caps and their saving. The overrides are one setting, written whole; so the saves take
 * turns, and none is written before the stored overrides have been read.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import { isRecord } from '../../../shared/basics/is-record'
import { isSeatVendor, type SeatVendor } from '../../../shared/seats/seat-providers'
import {
  API_SPEND_CAP_BY_VENDOR_SETTING_KEY,
  API_SPEND_CAP_SETTING_KEY,
  apiSpendCapUsd,
  validApiSpendCapUsd,
} from '../../../shared/settings'
import { invoke } from '../../state/bridge'
import { useInTurn } from '../use-in-turn'

type Overrides = Readonly<Record<string, number>>

export function useSpendCaps() {
  const inTurn = useInTurn()
  const [defaultCap, setDefaultCap] = useState<number>()
  const [overrides, setOverrides] = useState<Overrides>({})
  const [loadFailure, setLoadFailure] = useState<{ readonly reason: unknown }>()
  /** Absent until they have been read. */
  const stored = useRef<Overrides>(undefined)

  const load = useCallback(async () => {
    const [cap, byVendor] = await Promise.all([
      invoke('settings.get', { key: API_SPEND_CAP_SETTING_KEY }),
      invoke('settings.get', { key: API_SPEND_CAP_BY_VENDOR_SETTING_KEY }),
    ])
    stored.current = overridesFrom(byVendor)
    setDefaultCap(apiSpendCapUsd(cap))
    setOverrides(stored.current)
    setLoadFailure(undefined)
    return stored.current
  }, [])

  useEffect(() => {
    inTurn(load).catch((reason: unknown) => setLoadFailure({ reason }))
  }, [inTurn, load])

  const saveDefault = (value: number) =>
    inTurn(async () => {
      await invoke('settings.set', { key: API_SPEND_CAP_SETTING_KEY, value })
      setDefaultCap(value)
    })

  /** Without an amount the vendor goes back to the default. */
  const saveOverride = (vendor: SeatVendor, amount: number | undefined) =>
    inTurn(async () => {
      const value = overridesFrom({ ...(stored.current ?? (await load())), [vendor]: amount })
      await invoke('settings.set', { key: API_SPEND_CAP_BY_VENDOR_SETTING_KEY, value })
      stored.current = value
      setOverrides(value)
    })

  return { defaultCap, overrides, loadFailure, saveDefault, saveOverride }
}

/** Only what the main process will take back: one unfit entry would make it refuse every later save. */
function overridesFrom(stored: unknown): Overrides {
  const entries = Object.entries(isRecord(stored) ? stored : {})
  return Object.fromEntries(
    entries.flatMap(([vendor, cap]) =>
      isSeatVendor(vendor) && validApiSpendCapUsd(cap) ? [[vendor, cap]] : [],
    ),
  )
}
