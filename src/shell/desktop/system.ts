import { lstat } from "node:fs/promises"
import type { System } from "../shell"
import { desktopOf } from "./desktop-of"

/** Hands addresses, folders and files over to the rest of the user's desktop. */
export function createSystem(platform = process.platform): System {
  const desktop = desktopOf(platform)
  return {
    async openAddress(address) {
      await desktop.open(new URL(address).href)
    },
    async openPath(path) {
      try {
        await mustExist(path)
        await desktop.open(path)
        return ""
      } catch (error) {
        return (error as Error).message
      }
    },
    async reveal(path) {
      await mustExist(path)
      await desktop.reveal(path)
    },
    async trash(path) {
      await mustExist(path)
      await desktop.trash(path).catch((error: Error) => {
        throw new Error(`${path} could not be moved to the trash. ${error.message}`)
      })
    },
    proxy: () => desktop.proxy().catch(() => undefined),
  }
}

async function mustExist(path: string): Promise<void> {
  await lstat(path).catch(() => {
    throw new Error(`${path} is no longer there.`)
  })
}
