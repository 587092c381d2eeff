/*
 * Checks how the agent's process is found and whether it still lives, with system calls replaced
 * by stubs, so that Windows cases run on any platform.
 */
import { expect, test } from "vitest"
import { agentProcess, type ProcessQuery, parentAlive } from "./agent"

/**
 * Stands in for process.kill with signal 0, which returns if the process can be signalled and
 * throws an error with a code otherwise.
 */
const signalled = (code?: string) => () => {
  if (code) throw Object.assign(new Error(code), { code })
}

test.each([
  ["there", 300, undefined, true],
  ["there, but another user's", 300, "EPERM", true],
  ["gone", 300, "ESRCH", false],
  ["gone, which left the command an orphan", 1, undefined, false],
])("the agent is %s", (_name, parentNow, code, isAlive) => {
  expect(parentAlive({ parent: 300, agent: 200 }, parentNow, signalled(code))).toBe(isAlive)
})

/**
 * An unknown id such as 450 gives null and 500 rejects; in both cases the parent itself is
 * expected.
 */
const windows: ProcessQuery = async (pid) => {
  if (pid === 500) throw new Error("no PowerShell")
  return { 300: { name: "cmd.exe", parent: 200 }, 400: { name: "node.exe", parent: 200 } }[pid] ?? null
}

test.each([
  ["win32", 300, 200],
  ["win32", 400, 400],
  ["win32", 450, 450],
  ["win32", 500, 500],
  ["darwin", 300, 300],
] as const)("on %s the agent behind parent %i is %i", async (platform, parent, agent) => {
  expect(await agentProcess(parent, platform, windows)).toBe(agent)
})
