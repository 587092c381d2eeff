import { load } from "js-yaml"
import { isRecord } from "../../shared/is-record"
import { newerVersion } from "./newer-version"

/** A file of a release, as the feed names it. */
export interface ReleaseFile {
  url: string
  /** The SHA-512 of the file, in Base64. */
  sha512?: string
  size?: number
}

export interface Release {
  version: string
  files: ReleaseFile[]
}

export type ReadAddress = (address: string) => Promise<string>

export const readAddress: ReadAddress = async (address) => {
  const answer = await fetch(address, { signal: AbortSignal.timeout(30_000) })
  if (!answer.ok) throw new Error(`${address} answered with HTTP ${answer.status}`)
  return answer.text()
}

/** The release that a feed's description tells of, if it is newer than the current version. */
export async function newerRelease(
  feed: string,
  description: string,
  current: string,
  read: ReadAddress,
): Promise<Release | undefined> {
  // Passes by what caches on the way have kept.
  const told = load(await read(`${feed}/${description}?noCache=${Date.now().toString(36)}`))
  const { version, files } = isRecord(told) ? told : {}
  const text = String(version ?? "")
  if (!newerVersion(text, current)) return undefined
  return { version: text, files: Array.isArray(files) ? files.filter(isRecord).map(releaseFile) : [] }
}

/** A bare name stands beside the feed. */
export const addressOf = (feed: string, file: ReleaseFile) => new URL(file.url, `${feed}/`).href

function releaseFile({ url, sha512, size }: Record<string, unknown>): ReleaseFile {
  return {
    url: String(url ?? ""),
    sha512: typeof sha512 === "string" ? sha512 : undefined,
    size: typeof size === "number" ? size : undefined,
  }
}

interface ManualFeed {
  feed: string
  current: string
  arch: string
  read: ReadAddress
}

/** Looks for a disk image that the person installs themselves. */
export function manualFeed({ feed, current, arch, read }: ManualFeed) {
  return async () => {
    const release = await newerRelease(feed, "latest-mac.yml", current, read)
    const images = release?.files.filter(({ url }) => url.endsWith(".dmg")) ?? []
    const image = images.find(({ url }) => url.endsWith("-arm64.dmg") === (arch === "arm64"))
    return release && image && { version: release.version, url: addressOf(feed, image) }
  }
}
