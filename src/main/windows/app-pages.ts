import { join, resolve } from "node:path"
import { fileURLToPath } from "node:url"

/** Where the app's own pages come from. */
export interface AppPages {
  /** The development server that the windows load from, if one is set. */
  devUrl?: string
  /** The absolute path of the packaged page. */
  indexFile: string
}

/** What windows load, given the folder of the built scripts. */
export const pageFiles = (dist: string) => ({
  indexFile: join(dist, "renderer", "index.html"),
  bridgeFile: join(dist, "preload.js"),
})

/** Whether an address is one of the app's own pages; query and fragment only choose what the page shows. */
export function isAppPage(address: string | undefined, { devUrl, indexFile }: AppPages): boolean {
  if (!address || !URL.canParse(address)) return false
  const url = new URL(address)
  if (devUrl) return url.origin !== "null" && url.origin === new URL(devUrl).origin
  if (url.protocol !== "file:" || url.host) return false
  try {
    return comparable(fileURLToPath(url)) === comparable(indexFile)
  } catch {
    return false
  }
}

/** Windows and macOS ignore the letter case of file names. */
function comparable(path: string): string {
  return ["win32", "darwin"].includes(process.platform) ? resolve(path).toLowerCase() : resolve(path)
}
