/** Asks the Internet Archive whether it holds a page. */
import { SITE_HOSTS } from '../hosts'
import { json, object, str } from './readers'

export function waybackLookupUrl(page: string): string {
  return `https://${SITE_HOSTS.archiveLookup}/wayback/available?url=${encodeURIComponent(page)}`
}

/** The copy that the lookup's answer names. Its address is built here, never taken from the answer. */
export function waybackSnapshot(body: string, page: string): { url: string; date: string } | null {
  const closest = object(object(json(body)?.['archived_snapshots'])?.['closest'])
  const [timestamp, year, month, day] = /^(\d{4})(\d\d)(\d\d)\d{6}$/.exec(str(closest?.['timestamp'])) ?? []
  if (closest?.['available'] !== true || timestamp === undefined) return null
  // "id_" asks for the page as it was, without the archive's frame around it.
  return {
    url: `https://${SITE_HOSTS.archiveSnapshots}/web/${timestamp}id_/${page}`,
    date: `${year}-${month}-${day}`,
  }
}
