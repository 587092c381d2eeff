/*
 * Checks the order in which agents are offered and how a folder is quoted in the start command.
 */
import { expect, test } from "vitest"
import { startLine, terminalAgents } from "./agents"

test("agents that can start at once come first", () => {
  const agents = terminalAgents({ claude: true, opencode: true }, { claude: true, cursor: true })
  // The unlisted cursor drops out; codex and gemini tie and keep their list order.
  expect(agents.map(({ target, installed, connected }) => [target, installed, connected])).toEqual([
    ["claude", true, true],
    ["opencode", true, false],
    ["codex", false, false],
    ["gemini", false, false],
  ])
})

// In sh a quote has to close the string, stand escaped and reopen it; PowerShell takes a backtick
// instead.
test.each([
  ["/Users/me/My Videos/talk", "darwin", "cd '/Users/me/My Videos/talk' && claude"],
  ["/home/me/it's", "linux", "cd '/home/me/it'\\''s' && claude"],
  ["C:\\Users\\me\\$cut", "win32", 'cd "C:\\Users\\me\\`$cut"; claude'],
  ["C:\\My “Best” Cut", "win32", 'cd "C:\\My `“Best`” Cut"; claude'],
])("%s is quoted on %s", (folder, platform, line) => expect(startLine(folder, "claude", platform)).toBe(line))
