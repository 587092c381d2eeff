/*
 * Maps a platform name to its Desktop; anything but darwin and win32 gets linux.
 */
import type { Desktop } from "./desktop"
import { linux } from "./linux"
import { macos } from "./macos"
import { windows } from "./windows"

export function desktopOf(platform: NodeJS.Platform): Desktop {
  return platform === "darwin" ? macos : platform === "win32" ? windows : linux
}
