import { appEnv } from "../../shared/env"
import type { WindowLook } from "../../shell/shell"

export const EDITOR_WINDOW: WindowLook = {
  title: "Pelmor",
  width: 1440,
  height: 900,
  background: "#1e1e1e",
}

/** Whether the app starts without it, for agents. */
export function isHeadless(args: readonly string[]): boolean {
  return args.includes("--hidden") || appEnv("HEADLESS") === "1"
}
