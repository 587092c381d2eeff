// The app as the command finds it: running or not, and started without a window when it is needed.

import { spawn } from "node:child_process"
import { homedir } from "node:os"
import { dirname, join } from "node:path"
import { fileURLToPath } from "node:url"
import { mcpUrl } from "../main/endpoint/address"
import { authHeader, clientMcpToken, mcpTokenPath } from "../main/endpoint/token"
import { appCommand } from "../main/integrations/launch"
import { stripDesktopVars } from "../main/programs/host-env"
import { userDataDir } from "../main/user-data"
import { appEnv } from "../shared/env"
import { Failure } from "../shared/failure"
import { within } from "../shared/within"
import { patientFetch } from "./exchange"

const PROBE_WITHIN_MS = 1500
const PROBE_EVERY_MS = 500
const PROBES = 120

/** The command is built as one script, beside those of the app. */
export const dist = dirname(fileURLToPath(import.meta.url))

export const keyFile = () => mcpTokenPath(userDataDir())

/** What starts this in one of the app's chats, such as the agent's own configuration, isn't an agent from outside. */
const isInChat = () => appEnv("CHAT") !== undefined

/** Read anew each time, since an app that has just started may have made the key. */
export function keyHeaders(): Record<string, string> {
  const token = appEnv("MCP_TOKEN") ?? (isInChat() ? null : clientMcpToken())
  return token ? authHeader(token) : {}
}

/** Another program on the port counts as "down". */
export async function probe(): Promise<"up" | "refused" | "down"> {
  try {
    const signal = AbortSignal.timeout(PROBE_WITHIN_MS)
    const response = await patientFetch(mcpUrl(), { headers: keyHeaders(), signal })
    if (response.status === 401) return "refused"
    return /-32001|Session not found/.test(await response.text()) ? "up" : "down"
  } catch {
    return "down"
  }
}

export const keyRefused = () =>
  isInChat()
    ? "This agent works in a chat of Pelmor and has its tools there. Use those."
    : `Pelmor at ${mcpUrl()} refused the key in ${keyFile()}. It is running with another profile: set PELMOR_USER_DATA ` +
      "(and PELMOR_MCP_PORT) to that instance's, or quit it."

/** Resolves once the app answers. */
export async function ensureApp(): Promise<void> {
  if (await isUp()) return
  const failed = startApp()
  for (let i = 0; i < PROBES; i++) {
    await within(PROBE_EVERY_MS, failed)
    if (await isUp()) return
  }
  throw new Failure("timeout", "Pelmor did not start within 60 s")
}

async function isUp(): Promise<boolean> {
  const state = await probe()
  if (state === "refused") throw new Failure("blocked", keyRefused())
  return state === "up"
}

/** Leaves the app to itself; what it gives only ever fails, when the app can't run. */
function startApp(): Promise<never> {
  const { cmd, args } = appCommand(dist)
  const failed = new Promise<never>((_resolve, reject) => {
    // Not in the agent's folder, which could then be neither moved nor deleted on some systems.
    const options = { cwd: homedir(), env: stripDesktopVars(process.env), detached: true, windowsHide: true }
    const app = spawn(cmd, args, { ...options, stdio: "ignore" })
    app.unref()
    app.on("error", () => {
      const why = "Pelmor is not running and could not be started (set PELMOR_APP_BIN to the app binary)"
      reject(new Failure("unavailable", why))
    })
    app.on("exit", (code) => {
      // A copy that finds another one starting ends well.
      const log = join(userDataDir(), "logs", "pelmor.log")
      if (code) reject(new Failure("unavailable", `Pelmor ended while it was starting; ${log} tells why`))
    })
  })
  failed.catch(() => {})
  return failed
}
