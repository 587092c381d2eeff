import { chmod, lstat, mkdir, realpath } from "node:fs/promises"
import { ifMissing } from "../if-missing"

/** What only the folder's owner may delete from, such as the system's own for temporary files, belongs to everybody. */
const OF_EVERYBODY = 0o1000

/** Makes a folder that nobody else who uses this computer can enter, so that they read nothing in it, however old. */
export async function makePrivate(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true, mode: 0o700 })
  await closeToOthers(await realpath(folder))
}

/** The same for a folder that may be there. No link is followed, and some disks know no rights. */
export async function closeToOthers(folder: string): Promise<void> {
  const found = await lstat(folder).catch(ifMissing(undefined))
  if (!found?.isDirectory() || !(found.mode & 0o077) || found.mode & OF_EVERYBODY) return
  await chmod(folder, 0o700).catch(() => {})
}
