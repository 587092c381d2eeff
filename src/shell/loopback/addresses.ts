import { dirname } from "node:path"
import { pathToFileURL } from "node:url"
import { isSame, newKey } from "./keys"
import { schemeToBrowser } from "./scheme-domains"

export interface Addresses {
  /** Where the browser finds one of the product's addresses; others (`data:`, `https:`) stay as they are. */
  toBrowser(address: string): string
  /** The product's name for an address that the browser reports, also where it stands in a console line. */
  toProduct(text: string): string
  /** The browser's switches that lead the app's host names to this server. */
  readonly switches: string[]
  /** Where a window can begin before it is known what it shows: its browser waits there. */
  readonly waiting: string
  /** Sends whoever waits on to one of the product's addresses. */
  sendOn(address: string): void
  /** What a browser has to have before it asks for the app's page. */
  readonly cookie: Cookie
}

export interface Cookie {
  url: string
  name: string
  value: string
  httpOnly: boolean
  sameSite: "Strict"
}

/** The app's page keeps its origin from run to run, so what it stores lasts. */
export const PAGE_HOST = "editor.pelmor.localhost"
export const PAGE_ORIGIN = `http://${PAGE_HOST}`

/** Here a window can begin before it is known what it shows: the browser waits until it is sent on. */
const WAITING = "/-/window"

/** Where the product's addresses lie on the loopback server. */
export class AddressBook implements Addresses {
  /** Set once the server listens. */
  port = 0

  /** The page's folder, as the product names it. */
  readonly #pageFolder: string
  readonly #pageKey = newKey()
  #sendOn = (_onward: string) => {}
  readonly #onward = new Promise<string>((resolve) => {
    this.#sendOn = resolve
  })
  /** For each scheme the domain that it has until the app ends. Whoever knows the domain may ask there. */
  readonly #domains = new Map<string, string>()

  constructor(indexFile: string) {
    this.#pageFolder = `${pathToFileURL(dirname(indexFile)).href}/`
  }

  get switches(): string[] {
    return [`--host-resolver-rules=MAP *.pelmor*.localhost:80 127.0.0.1:${this.port}`]
  }

  readonly waiting = `${PAGE_ORIGIN}${WAITING}`

  /** By it the server knows the app's own browsers. */
  get cookie(): Cookie {
    return { url: PAGE_ORIGIN, name: "pelmor", value: this.#pageKey, httpOnly: true, sameSite: "Strict" }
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
    return `${PAGE_ORIGIN}/${address.slice(this.#pageFolder.length)}`
  }

  toProduct(text: string): string {
    if (!text.includes(".localhost")) return text
    let product = text.replaceAll(`${PAGE_ORIGIN}/`, this.#pageFolder).replaceAll(PAGE_ORIGIN, "file://")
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

  /** Sends whoever waits on to that address. */
  sendOn(address: string): void {
    this.#sendOn(this.toBrowser(address))
  }

  /** Where a request goes on that waits, once that is known; nothing for any other. */
  onwardFrom(path: string): Promise<string> | undefined {
    return path.split("?")[0] === WAITING ? this.#onward : undefined
  }

  /** Tells by a request's cookies whether it comes from one of the app's own browsers. */
  isOurs(cookies: string): boolean {
    return cookies.split("; ").some((cookie) => isSame(cookie, `pelmor=${this.#pageKey}`))
  }
}
