// The key by which the endpoint knows this user's agents: one for each profile, in a file that only its owner reads.
// It travels in files and environments, never on a command line, which every local user can read.

import { createHmac, randomBytes, timingSafeEqual } from "node:crypto"
import { chmodSync, linkSync, mkdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { cannotBe, noteTrouble } from "../files/app-state/trouble"
import { ifMissing, ifUnreadable } from "../files/if-missing"
import { userDataDir } from "../user-data"

const MCP_TOKEN_FILE = "mcp-token"
const MCP_TOKEN_ENV = "PELMOR_MCP_TOKEN"
const TOKEN_BYTES = 32
const TOKEN_SHAPE = /^[\w-]{32,}$/

export function mcpTokenPath(userData: string): string {
  return join(userData, MCP_TOKEN_FILE)
}

/** The profile's key for a program outside the app. */
export function clientMcpToken(): string | null {
  try {
    return readMcpToken(userDataDir())
  } catch (error) {
    return ifUnreadable(null)(error)
  }
}

/** Nothing for a damaged one. */
export function readMcpToken(userData: string): string | null {
  try {
    const token = readFileSync(mcpTokenPath(userData), "utf8").trim()
    return TOKEN_SHAPE.test(token) ? token : null
  } catch (error) {
    return ifMissing(null)(error)
  }
}

/**
 * The profile's key, made on first use. A damaged one is replaced. One that can't be read may be whole, and people have
 * given it to their agents: it stays, and this run has a key that only the app's own agents get.
 */
export function ensureMcpToken(userData: string): string {
  const path = mcpTokenPath(userData)
  let cause: unknown
  try {
    if (readMcpToken(userData)) keepPrivate(path)
    else createToken(userData)
  } catch (error) {
    cause = error
  }
  try {
    const token = readMcpToken(userData)
    if (token) return token
  } catch (error) {
    noteTrouble({ path, why: `${cannotBe("read", error)}. ${AGENTS_WAIT}`, isUnread: true })
    return newToken()
  }
  throw new Error(`Could not create the MCP key at ${path}`, { cause })
}

const AGENTS_WAIT = "Agents outside Pelmor reach it again once that is mended and Pelmor has restarted."

const newToken = () => randomBytes(TOKEN_BYTES).toString("base64url")

function keepPrivate(path: string): void {
  if (process.platform !== "win32" && statSync(path).mode & 0o077) chmodSync(path, 0o600)
}

function createToken(userData: string): void {
  const path = mcpTokenPath(userData)
  const temporary = `${path}.${process.pid}-${randomBytes(4).toString("hex")}.tmp`
  mkdirSync(userData, { recursive: true })
  try {
    writeFileSync(temporary, `${newToken()}\n`, { flag: "wx", mode: 0o600 })
    try {
      // A link never replaces a file, so two processes that start at once agree on one key.
      linkSync(temporary, path)
    } catch {
      if (!readMcpToken(userData)) renameSync(temporary, path)
    }
  } finally {
    rmSync(temporary, { force: true })
  }
}

/** Compared in constant time: how long a refusal takes tells nothing of the key. */
export function isAuthorized(header: string | undefined, token: string): boolean {
  const given = Buffer.from(header ?? "")
  const expected = Buffer.from(bearer(token))
  return given.length === expected.length && timingSafeEqual(given, expected)
}

/** A client's question to the endpoint, and its answer: only who has the key can give it. */
export const CHALLENGE_HEADER = "pelmor-challenge"
export const PROOF_HEADER = "pelmor-proof"
/** The same for the keys of the app's own sessions, separated by commas. */
export const SESSION_PROOFS_HEADER = "pelmor-session-proofs"

/** The port is part of it, so that nobody can pass off the answer of an endpoint elsewhere as their own. */
export function proofOfKey(token: string, port: number, challenge: string): string {
  return createHmac("sha256", token).update(`${port} ${challenge}`).digest("base64url")
}

const bearer = (token: string) => `Bearer ${token}`

// Each kind of client takes the key in its own form; all but the first name the variable that holds it.

export const authHeader = (token: string) => ({ Authorization: bearer(token) })

export const mcpTokenEnv = (token: string) => ({ [MCP_TOKEN_ENV]: token })

export const claudeMcpServer = (url: string) => ({
  type: "http",
  url,
  headers: { Authorization: bearer(`\${${MCP_TOKEN_ENV}}`) },
})

export const opencodeMcpHeaders = () => ({ Authorization: bearer(`{env:${MCP_TOKEN_ENV}}`) })

export const codexMcpAuth = () => `mcp_servers.pelmor.bearer_token_env_var="${MCP_TOKEN_ENV}"`

/** The same for a server that Codex starts by a command, such as the app's own, and what that needs to find the app. */
export const codexBridgeAuth = () =>
  `mcp_servers.pelmor.env_vars=${JSON.stringify([MCP_TOKEN_ENV, "PELMOR_MCP_PORT", "PELMOR_USER_DATA"])}`
