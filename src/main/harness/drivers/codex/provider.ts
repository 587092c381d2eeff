import { tmpdir } from "node:os"
import { agentEnv } from "../../agent-env"
import { startRpc } from "../../agent-process"
import { type Fields, fieldsOf, textOf } from "../../lenient"
import type { Probed } from "../../probes/probe"
import { greet } from "./launch"

// The service that the person has Codex use, for a Codex that runs without their configuration. Keys go into the
// environment: others see command lines.

const TIMEOUT_MS = 10_000
const KEY = "PELMOR_CODEX_PROVIDER_KEY"

export interface ProviderSettings {
  settings: string[]
  env: Record<string, string>
}

/** Nothing for Codex's own service, and where Codex doesn't answer. */
export async function readProvider({ bin, env }: Pick<Probed, "bin" | "env">): Promise<ProviderSettings> {
  const { program, peer } = startRpc({ bin, args: ["app-server"], cwd: tmpdir(), env: agentEnv(env) })
  try {
    await greet(peer, TIMEOUT_MS)
    return providerSettings(fieldsOf(fieldsOf(await peer.request("config/read", {}, TIMEOUT_MS)).config))
  } catch {
    return { settings: [], env: {} }
  } finally {
    program.killNow()
  }
}

export function providerSettings({
  model,
  model_provider,
  model_providers,
  openai_base_url,
}: Fields): ProviderSettings {
  const name = textOf(model_provider)
  const address = textOf(openai_base_url)
  const settings = [
    ...(textOf(model) ? [`model=${toml(model)}`] : []),
    ...(address ? [`openai_base_url=${toml(address)}`] : []),
  ]
  const known = name ? fieldsOf(fieldsOf(model_providers)[name]) : {}
  if (!name || Object.keys(known).length === 0) return { settings: address ? settings : [], env: {} }

  const { experimental_bearer_token: token, http_headers: headers, ...provider } = known
  const env: Record<string, string> = {}
  if (textOf(token)) {
    env[KEY] = String(token)
    provider.env_key = KEY
  }
  const named = Object.entries(fieldsOf(headers)).map(([header, value], index) => {
    env[`${KEY}_${index}`] = String(value)
    return [header, `${KEY}_${index}`]
  })
  if (named.length > 0)
    provider.env_http_headers = { ...fieldsOf(provider.env_http_headers), ...Object.fromEntries(named) }
  return {
    settings: [...settings, `model_provider=${toml(name)}`, `model_providers=${toml({ [name]: provider })}`],
    env,
  }
}

/** A value on one line; TOML has no null. */
function toml(value: unknown): string {
  if (typeof value !== "object" || value === null) return JSON.stringify(value)
  if (Array.isArray(value)) return `[${value.map(toml).join(", ")}]`
  const fields = Object.entries(value).filter(([, inner]) => inner !== null && inner !== undefined)
  return `{${fields.map(([name, inner]) => `${JSON.stringify(name)}=${toml(inner)}`).join(", ")}}`
}
