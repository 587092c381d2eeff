import { invalidInput } from "../../shared/failure"

// The public pages that a workspace posts to. Agents read them; the app never signs in to them.

export const PLATFORMS = ["youtube", "instagram", "tiktok", "other"] as const
export type Platform = (typeof PLATFORMS)[number]

export interface LinkedAccount {
  platform: Platform
  url: string
  /** Without its "@". */
  handle?: string
}

interface Site {
  hosts: string[]
  profile(handle: string): string
  /** Reads the handle from the folders of an address. */
  handle(first: string, second: string | undefined): string | undefined
}

const SITES: Record<Exclude<Platform, "other">, Site> = {
  youtube: {
    hosts: ["youtube.com", "youtu.be"],
    profile: (handle) => `https://www.youtube.com/@${handle}`,
    handle: (first, second) => {
      if (first.startsWith("@")) return first.slice(1)
      return ["c", "user"].includes(first) ? second : undefined
    },
  },
  instagram: {
    hosts: ["instagram.com"],
    profile: (handle) => `https://www.instagram.com/${handle}/`,
    handle: (first) => first,
  },
  tiktok: {
    hosts: ["tiktok.com"],
    profile: (handle) => `https://www.tiktok.com/@${handle}`,
    handle: (first) => first.replace(/^@/, ""),
  },
}

/** Reads an address, or with a platform also a bare handle. */
export function parseAccount(input: unknown, platform?: Platform): LinkedAccount {
  const text = String(input ?? "").trim()
  if (!text) {
    throw invalidInput(`Pass the account's URL, such as ${SITES.youtube.profile("name")}.`)
  }
  if (platform && platform !== "other" && /^@?[A-Za-z0-9_.-]+$/.test(text)) {
    const handle = text.replace(/^@/, "")
    return { platform, url: SITES[platform].profile(handle), handle }
  }
  const address = /^https?:\/\//i.test(text) ? text : `https://${text}`
  if (!URL.canParse(address)) {
    throw invalidInput(`"${text}" is not a URL. Pass the account's profile URL.`)
  }
  const url = new URL(address)
  url.hash = ""
  const site = (Object.keys(SITES) as (keyof typeof SITES)[]).find((name) => isHostOf(SITES[name], url.hostname))
  if (!site) return { platform: "other", url: url.href }
  // What a site's Share button adds tells who shared it, and leads to no other page.
  url.search = ""
  const [first = "", second] = url.pathname.split("/").filter(Boolean)
  const handle = SITES[site].handle(first, second)
  return { platform: site, url: url.href, ...(handle && { handle }) }
}

/** One channel has several addresses, on its phone site for one. */
function sameAccount(a: LinkedAccount, b: LinkedAccount): boolean {
  if (a.url === b.url) return true
  if (a.platform !== b.platform || a.platform === "other") return false
  if (!a.handle)
    return URL.canParse(a.url) && URL.canParse(b.url) && new URL(a.url).pathname === new URL(b.url).pathname
  return a.handle.toLowerCase() === b.handle?.toLowerCase()
}

export function withAccount(accounts: readonly LinkedAccount[], account: LinkedAccount): LinkedAccount[] {
  return [...accounts.filter((linked) => !sameAccount(linked, account)), account]
}

/** The accounts without the one of this address, as it is stored or as it reads. */
export function withoutAccount(
  accounts: readonly LinkedAccount[],
  address: string,
  platform?: Platform,
): LinkedAccount[] {
  const urls = [address]
  try {
    urls.push(parseAccount(address, platform).url)
  } catch {
    // What is no account can still stand in a file that was edited by hand.
  }
  return accounts.filter(({ url }) => !urls.includes(url))
}

function isHostOf({ hosts }: Site, host: string): boolean {
  return hosts.some((own) => host === own || host.endsWith(`.${own}`))
}
