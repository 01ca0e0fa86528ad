type Link = { readonly address: string; readonly internal: boolean }

/**
 * The addresses under which other machines can reach this one or it can reach them; without any it is offline.
 * Loopback and link-local addresses are left out: an interface without a network has those too. `links` are as the
 * system lists them.
 */
export function reachableAddresses(
  links: Readonly<Record<string, readonly Link[] | undefined>>,
): readonly string[] {
  return Object.values(links)
    .flatMap((addresses) => addresses ?? [])
    .filter(({ internal, address }) => !internal && !isLinkLocal(address))
    .map(({ address }) => address)
}

/** fe80::/10 and 169.254.0.0/16. */
function isLinkLocal(address: string): boolean {
  return /^(fe[89ab][0-9a-f]:|169\.254\.)/i.test(address)
}
