/*
 * Follows a profile's key through real files, from its making to its repair, and then checks
 * headers against a key in memory. The tests share one folder path that is deleted after each of
 * them, so each test that needs the folder has it made again.
 */
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, expect, test } from "vitest"
import { fileTrouble } from "../files/app-state/trouble"
import { ensureMcpToken, isAuthorized, mcpTokenPath, readMcpToken } from "./token"

const folder = mkdtempSync(join(tmpdir(), "pelmor-token-"))
/**
 * The mask drops the file type bits, which leaves the permissions.
 */
const modeOf = (path: string) => statSync(path).mode & 0o777

afterEach(() => rmSync(folder, { recursive: true, force: true }))

test("a profile gets one private key on first use", () => {
  const profile = join(folder, "new", "profile")
  expect(readMcpToken(profile)).toBeNull()
  const token = ensureMcpToken(profile)
  // 32 random bytes are 256 bits, and base64url holds 6 in a character: 43 without padding.
  expect(token).toMatch(/^[\w-]{43}$/)
  expect(ensureMcpToken(profile)).toBe(token)
  expect(ensureMcpToken(join(folder, "other"))).not.toBe(token)
  expect(readdirSync(profile)).toEqual(["mcp-token"])
  expect(modeOf(mcpTokenPath(profile))).toBe(0o600)
})

test("a damaged key is replaced, an exposed one made private", () => {
  const token = ensureMcpToken(folder)
  // Group and others may read now: 0o644 & 0o077 is 0o044, not zero, so the mode is set back and
  // the key kept.
  chmodSync(mcpTokenPath(folder), 0o644)
  expect(ensureMcpToken(folder)).toBe(token)
  expect(modeOf(mcpTokenPath(folder))).toBe(0o600)

  // Five characters fail the shape, which needs 32. The link then fails because the file exists,
  // and the rename replaces it.
  writeFileSync(mcpTokenPath(folder), "short")
  expect(ensureMcpToken(folder)).toMatch(/^[\w-]{43}$/)
  expect(readdirSync(folder)).toEqual(["mcp-token"])
})

test("a key that can't be read stays, people hear of it, and the app runs with one of its own", () => {
  const path = mcpTokenPath(folder)
  mkdirSync(path, { recursive: true })
  expect(ensureMcpToken(folder)).toMatch(/^[\w-]{43}$/)
  expect(fileTrouble(path)?.why).toMatch(/^can't be read: a folder has its name\. Agents outside Pelmor/)
  expect(readdirSync(folder)).toEqual(["mcp-token"])
  expect(statSync(path).isDirectory()).toBe(true)
})

test("without a place for the key the failure names it", () => {
  ensureMcpToken(folder)
  // The key file stands where a folder is needed, so no folder can be made below it.
  const profile = join(mcpTokenPath(folder), "not-a-folder")
  expect(() => ensureMcpToken(profile)).toThrow(`Could not create the MCP key at ${join(profile, "mcp-token")}`)
})

test("only the exact header opens the endpoint", () => {
  const token = "k".repeat(43)
  expect(isAuthorized(`Bearer ${token}`, token)).toBe(true)
  // The lowercase `bearer` and the row of `j` have the right length, so only the comparison of
  // bytes refuses them.
  const wrong = [
    undefined,
    "",
    token,
    `bearer ${token}`,
    `Bearer ${token} `,
    `Bearer ${token}k`,
    `Bearer ${"j".repeat(43)}`,
    `Basic ${token}`,
  ]
  expect(wrong.filter((header) => isAuthorized(header, token))).toEqual([])
})
