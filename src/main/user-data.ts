import { homedir } from "node:os"
import { join } from "node:path"
import { appEnv } from "../shared/env"

/** The profile folder: what the app keeps for this user, outside of any project. */
export function userDataDir(): string {
  return appEnv("USER_DATA") ?? defaultUserDataDir()
}

export function defaultUserDataDir(): string {
  return join(settingsDir(), "Pelmor")
}

/** Where programs of this user keep their settings. */
export function settingsDir(): string {
  if (process.platform === "darwin") return join(homedir(), "Library", "Application Support")
  if (process.platform === "win32") return process.env.APPDATA || join(homedir(), "AppData", "Roaming")
  return process.env.XDG_CONFIG_HOME || join(homedir(), ".config")
}
