/**
 * Where the browser finds an address of one of the schemes; others stay as they are. Each address gets a host of its
 * own in the scheme's domain: a browser opens only six connections to a host, and films that play keep theirs.
 */
export function schemeToBrowser(address: string, domains: ReadonlyMap<string, string>): string {
  const [, scheme = "", host, rest] = /^([\w+.-]+):\/\/([^/?#]+)(.*)$/s.exec(address) ?? []
  const domain = domains.get(scheme)
  return domain ? `http://${hashLabel(address)}.${host}.${domain}${rest}` : address
}

function hashLabel(text: string): string {
  let hash = 0
  for (let i = 0; i < text.length; i++) hash = (Math.imul(hash, 31) + text.charCodeAt(i)) >>> 0
  return hash.toString(36)
}
