import { readFileSync } from "node:fs"
import { join } from "node:path"
import { ifUnreadable } from "../files/if-missing"
import { debianInstaller } from "./debian-installer"
import { manualFeed, readAddress } from "./feed"
import type { UpdateWay } from "./updates"

interface Copy {
  platform: NodeJS.Platform
  arch: string
  /** What is shipped with the app. */
  resources: string
  /** The version that runs. */
  current: string
  /** Where newer releases are told of. */
  feed?: string
  /** Where downloaded releases wait until they are installed. */
  folder: string
  restart: () => void
}

/** How this copy of the app gets newer ones. */
export function updateWay({ platform, arch, resources, current, feed, folder, restart }: Copy): UpdateWay {
  const isMac = platform === "darwin"
  if (!isMac && packageType(resources) !== "deb") {
    return { disabled: "This copy of Pelmor was not installed from a package, so it cannot update itself." }
  }
  if (!feed) return { disabled: "This build of Pelmor has no address to look for updates." }
  const source = { feed: feed.replace(/\/+$/, ""), current, arch, read: readAddress }
  return isMac ? { manual: manualFeed(source) } : { installer: debianInstaller({ ...source, folder, restart }) }
}

/** What kind of package brought this copy, if one did. */
export function packageType(resources: string): string | undefined {
  try {
    return readFileSync(join(resources, "package-type"), "utf8").trim()
  } catch (error) {
    return ifUnreadable(undefined)(error)
  }
}
