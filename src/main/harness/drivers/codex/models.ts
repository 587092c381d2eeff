import type { JsonRpcPeer } from "../../json-rpc"
import { type Fields, fieldsOf, recordsOf, textOf } from "../../lenient"

// What Codex says of the account, of the models that it can use, and of the one that the person's configuration names.

const LOOKUP_TIMEOUT_MS = 15_000
const MAX_MODEL_PAGES = 20

export interface CodexModels {
  /** What a chat can pick; none where chats don't go to Codex's own provider, which is all that the list knows. */
  models: { id: string; label: string }[]
  accountDefault?: string
  configured?: string
  /** Chats go to Codex's own provider. */
  openai: boolean
  /** Null when it is not known. */
  signedIn: boolean | null
  account?: string
  /** The configured model, when the account surely can't run it. */
  unavailable?: string
}

/** Never fails: what gets no answer stays unknown. */
export async function readCodexModels(peer: JsonRpcPeer, timeoutMs = LOOKUP_TIMEOUT_MS): Promise<CodexModels> {
  const ask = (method: string, params = {}) => peer.request(method, params, timeoutMs).catch(() => undefined)
  const [accountAnswer, { rows, isComplete }, configAnswer] = await Promise.all([
    ask("account/read"),
    listModels(ask),
    ask("config/read"),
  ])
  const config = fieldsOf(fieldsOf(configAnswer).config)
  const answered = fieldsOf(accountAnswer)
  const account = answered.account ? fieldsOf(answered.account) : undefined
  const configured = textOf(config.model)
  const openai = !config.model_provider || config.model_provider === "openai"
  const listed = openai ? rows.filter(({ id }) => id) : []
  const models = listed
    .filter(({ hidden }) => !hidden)
    .map(({ id, displayName }) => ({ id: String(id), label: textOf(displayName) ?? String(id) }))
  const isKnown = rows.some(({ id, model }) => id === configured || model === configured)
  const surelyMissing = openai && account?.type === "chatgpt" && isComplete && rows.length > 0 && !isKnown
  return {
    models,
    openai,
    configured,
    accountDefault: textOf(listed.find(({ isDefault }) => isDefault)?.id) ?? models[0]?.id,
    signedIn: account ? true : answered.requiresOpenaiAuth === true ? false : null,
    account: textOf(account?.email) ?? (account?.type === "apiKey" ? "API key" : undefined),
    unavailable: surelyMissing ? configured : undefined,
  }
}

export const modelSwapNote = (configured: string, used: string) =>
  `Your Codex config names ${configured}, which your account cannot use, so chats here run ${used}. Pick another in the model menu.`

export const labelOf = ({ models }: CodexModels, id: string) => models.find((model) => model.id === id)?.label ?? id

async function listModels(
  ask: (method: string, params?: object) => Promise<unknown>,
): Promise<{ rows: Fields[]; isComplete: boolean }> {
  const rows: Fields[] = []
  let cursor: string | undefined
  for (let page = 0; page < MAX_MODEL_PAGES; page++) {
    const { data, nextCursor } = fieldsOf(await ask("model/list", cursor ? { cursor } : {}))
    if (!Array.isArray(data)) break
    rows.push(...recordsOf(data))
    cursor = textOf(nextCursor)
    if (!cursor) return { rows, isComplete: true }
  }
  return { rows, isComplete: false }
}
