import { mountFolders, type Roots } from "../../folder-rule/host-folders"

/** On macOS Claude Code's own sandbox holds its commands. */
export const hasClaudeSandbox = (platform = process.platform) => platform === "darwin"

export const NO_SANDBOX = { sandbox: { enabled: false } }

/**
 * Claude Code's settings for its own sandbox, which then holds every command to the folder rule, also paths that a script
 * puts together. The rule is about files: every host stays open, and servers may listen here. The variables in `secrets`
 * are not set for commands.
 */
export function claudeSandboxSettings(
  { write, read }: Roots,
  home: string,
  secrets: readonly string[] = [],
  platform = process.platform,
) {
  const allowWrite = [...new Set(write)]
  return {
    sandbox: {
      enabled: true,
      allowUnsandboxedCommands: false,
      // In a chat that asks before tools, a command asks all the same.
      autoAllowBashIfSandboxed: false,
      filesystem: {
        denyRead: [home, ...mountFolders(platform)],
        allowRead: [...new Set([...read, ...write])],
        allowWrite,
      },
      credentials: { envVars: secrets.map((name) => ({ name, mode: "deny" })) },
      network: { allowedDomains: ["*"], allowLocalBinding: true },
    },
  }
}
