import { readFile } from "node:fs/promises"
import { homedir } from "node:os"
import { join } from "node:path"
import { readJson } from "../../files/content/json"
import { ifUnreadable } from "../../files/if-missing"
import { exists } from "../../files/paths"
import { acpConfigs } from "../drivers/acp/config"
import { fieldsOf, textOf } from "../lenient"
import { probeAcp } from "./acp"
import { type Probe, versionOf } from "./probe"

export const probeGemini: Probe = async (program) => {
  const version = await versionOf(program)
  // Signed out it opens a browser and waits without a word, so it isn't started then.
  const canSignIn = await geminiHasCredentials(program.env.env)
  if (!canSignIn) return { status: "signed-out", detail: program.signIn, version }
  const { models, current } = await probeAcp(acpConfigs.gemini, program)
  return { status: "ready", version, models, defaultModel: current }
}

/** Whether Gemini CLI can sign in without a browser. */
export async function geminiHasCredentials(own: Record<string, string>, home = homedir()): Promise<boolean> {
  const at = (name: string) => join(home, ".gemini", name)
  const file = (await exists(at(".env"))) ? at(".env") : join(home, ".env")
  const env = { ...(await readDotEnv(file)), ...own }
  const usesVertex = /^(true|1)$/i.test((env.GOOGLE_GENAI_USE_VERTEXAI ?? "").trim())
  if (env.GEMINI_API_KEY || env.GOOGLE_API_KEY || usesVertex) return true
  const { security, selectedAuthType } = fieldsOf(
    await readJson<unknown>(at("settings.json"), {}).catch(ifUnreadable({})),
  )
  const chosen = textOf(fieldsOf(fieldsOf(security).auth).selectedType) ?? textOf(selectedAuthType)
  if (chosen && chosen !== "oauth-personal") return true
  return exists(at("oauth_creds.json"))
}

async function readDotEnv(path: string): Promise<Record<string, string>> {
  const text = await readFile(path, "utf8").catch(ifUnreadable(""))
  const lines = text.split(/\r?\n/).flatMap((line): [string, string][] => {
    const found = /^\s*(?:export\s+)?([A-Za-z_]\w*)\s*=\s*(.*?)\s*$/.exec(line)
    return found ? [[found[1]!, unquoted(found[2]!)]] : []
  })
  return Object.fromEntries(lines)
}

function unquoted(value: string): string {
  return /^(["'])(.*)\1$/.exec(value)?.[2] ?? value.replace(/\s+#.*$/, "")
}
