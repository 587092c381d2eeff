import { dirname } from "node:path"
import { pathToFileURL } from "node:url"
import { isSame, newKey } from "./keys"
import type { Addresses } from "./loopback"
import { schemeToBrowser } from "./scheme-domains"

/** The app's page keeps its origin from run to run, so what it stores lasts. */
export const PAGE_HOST = "editor.pelmor.localhost"
export const PAGE_ORIGIN = `http://${PAGE_HOST}`

/** The way into the page: it leaves the page's key with the browser and leads on to the address without it. */
const ENTRANCE = "/-/enter/"

/** Where the product's addresses lie on the loopback server. */
export class AddressBook implements Addresses {
  /** Set once the server listens. */
  port = 0

  /** The page's folder, as the product names it. */
  readonly #pageFolder: string
  readonly #pageKey = newKey()
  /** For each scheme the domain that it has until the app ends. Whoever knows the domain may ask there. */
  readonly #domains = new Map<string, string>()

  constructor(indexFile: string) {
    this.#pageFolder = `${pathToFileURL(dirname(indexFile)).href}/`
  }

  get switches(): string[] {
    return [`--host-resolver-rules=MAP *.pelmor*.localhost:80 127.0.0.1:${this.port}`]
  }

  get schemeDomains(): [scheme: string, domain: string][] {
    return [...this.#domains]
  }

  /** The scheme's name begins with the product's, as the switch above expects. */
  addScheme(scheme: string): void {
    if (!this.#domains.has(scheme)) this.#domains.set(scheme, `${newKey()}.${scheme}.localhost`)
  }

  toBrowser(address: string): string {
    if (!address.startsWith(this.#pageFolder)) return schemeToBrowser(address, this.#domains)
    return `${PAGE_ORIGIN}${ENTRANCE}${this.#pageKey}/${address.slice(this.#pageFolder.length)}`
  }

  toProduct(text: string): string {
    if (!text.includes(".localhost")) return text
    let product = text
      .replaceAll(`${PAGE_ORIGIN}${ENTRANCE}${this.#pageKey}/`, this.#pageFolder)
      .replaceAll(`${PAGE_ORIGIN}/`, this.#pageFolder)
      .replaceAll(PAGE_ORIGIN, "file://")
    for (const [scheme, domain] of this.#domains) {
      product = product.replace(new RegExp(`http://\\w+\\.([\\w.-]+)\\.${domain}`, "g"), `${scheme}://$1`)
    }
    return product
  }

  /** Writes the sources that a policy names, in a header or in a page, as the browser knows them. */
  sourcesToBrowser(policy: string): string {
    let translated = policy.replace(/\bfile:\/\/(?!\/)/g, PAGE_ORIGIN)
    for (const [scheme, domain] of this.#domains) {
      translated = translated.replace(new RegExp(`(?<![\\w-])${scheme}:(?!//)`, "g"), `http://*.${domain}`)
    }
    return translated
  }

  /** The scheme whose domain a host lies in; only our own pages know one. */
  schemeOf(host: string): string | undefined {
    const domain = host.split(".").slice(-3).join(".")
    return this.schemeDomains.find(([, known]) => isSame(domain, known))?.[0]
  }

  /** Takes a request through the entrance; gives what sends the browser on, unless the key is wrong. */
  enter(path: string): Record<string, string> | undefined {
    const [, key = "", onward] = path.startsWith(ENTRANCE)
      ? (/^([^/]*)(.*)$/s.exec(path.slice(ENTRANCE.length)) ?? [])
      : []
    if (!onward || !isSame(key, this.#pageKey)) return
    return { location: onward, "set-cookie": `pelmor=${this.#pageKey}; Path=/; HttpOnly; SameSite=Strict` }
  }

  /** Tells by a request's cookies whether its page came through the entrance. */
  hasEntered(cookies: string): boolean {
    return cookies.split("; ").some((cookie) => isSame(cookie, `pelmor=${this.#pageKey}`))
  }
}
