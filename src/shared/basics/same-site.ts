/** Which host names belong together. */

/** Whether the names are equal, or one lies under the other. */
export function sameSite(a: string, b: string): boolean {
  const [one, other] = [bareHost(a), bareHost(b)]
  return one === other || withinDomain(one, other) || withinDomain(other, one)
}

/** Whether the host is that domain or lies under it. A name of one label is no domain. */
export function withinDomain(host: string, domain: string): boolean {
  return domain.includes('.') && `.${bareHost(host)}`.endsWith(`.${domain}`)
}

/** In lower case and without the trailing dot. */
export function bareHost(hostname: string): string {
  return hostname.toLowerCase().replace(/\.$/, '')
}
