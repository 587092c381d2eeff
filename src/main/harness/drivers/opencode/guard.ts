import { randomUUID } from "node:crypto"
import { fileURLToPath } from "node:url"
import type { HostEnv } from "../../../programs/host-env"
import { runToEnd } from "../../../programs/run-program"

// OpenCode loads plug-ins, servers and tools from the folder that it works in and from those above, and serves all that
// it can do on a port. Nothing of that is open here.

/** A build keeps it beside its scripts. */
const HIDE_SETTINGS = fileURLToPath(new URL("hide-settings.cjs", import.meta.url))
const TRIAL_MS = 15_000

/** Formatters and language servers are programs that a folder names or brings. */
const NO_HELPERS = { lsp: false, formatter: false }

/** The environment in which OpenCode runs nothing that a folder brings. Fails where that can't be had. */
export async function guardedOpencode(
  bin: string,
  host: HostEnv,
  settings: object = {},
): Promise<Record<string, string>> {
  const hiding = { BUN_INSPECT_PRELOAD: HIDE_SETTINGS }
  const mark = randomUUID()
  const trial = { ...host, env: { ...host.env, ...hiding, PELMOR_SETTINGS_HIDDEN: mark } }
  const { code, output } = await runToEnd(bin, ["--version"], trial, TRIAL_MS)
  if (code !== 0) throw new Error(`OpenCode does not start: ${output.trim().split("\n").at(-1) || "it says nothing"}`)
  if (!output.includes(mark)) {
    throw new Error(
      "This version of OpenCode can't be kept from running programs that a project's folder brings, so it was not started. Install another version, or pick another agent.",
    )
  }
  return {
    ...hiding,
    OPENCODE_DISABLE_PROJECT_CONFIG: "1",
    // Whoever reaches its port without this starts programs.
    OPENCODE_SERVER_PASSWORD: randomUUID(),
    OPENCODE_CONFIG_CONTENT: JSON.stringify({ ...NO_HELPERS, ...settings }),
  }
}
