import { defaultKind, type ShellKind } from "./shell-kind"

// The coding agents that people run in a terminal, and how each is installed there.

export interface CliAgent {
  /** Its name among the programs that the app connects its tools to. */
  target: "claude" | "opencode" | "codex" | "gemini"
  label: string
  command: string
  /** Where its maker tells how to install it. */
  site: string
  install: { posix: string; windows: string }
}

const npmInstall = (name: string) => ({ posix: `npm install -g ${name}`, windows: `npm install -g ${name}` })

export const CLI_AGENTS: readonly CliAgent[] = [
  {
    target: "claude",
    label: "Claude Code",
    command: "claude",
    site: "https://code.claude.com/docs/en/setup",
    install: {
      posix: "curl -fsSL https://claude.ai/install.sh | bash",
      windows: "irm https://claude.ai/install.ps1 | iex",
    },
  },
  {
    target: "opencode",
    label: "OpenCode",
    command: "opencode",
    site: "https://opencode.ai/docs",
    install: { posix: "curl -fsSL https://opencode.ai/install | bash", windows: "npm install -g opencode-ai" },
  },
  {
    target: "codex",
    label: "Codex",
    command: "codex",
    site: "https://developers.openai.com/codex/cli",
    install: npmInstall("@openai/codex"),
  },
  {
    target: "gemini",
    label: "Gemini CLI",
    command: "gemini",
    site: "https://geminicli.com/docs/get-started/installation",
    install: npmInstall("@google/gemini-cli"),
  },
]

/** Offered to whoever has none: it is free to start and works with free models. */
export const SUGGESTED_AGENT = "opencode"

/** The line that installs an agent, as the shell reads it that gets it. */
export function installLine({ install }: CliAgent, platform: string, kind = defaultKind(platform)): string {
  if (platform !== "win32" || kind === "wsl") return install.posix
  const isForPowerShell = /^(irm|iwr|invoke-)/i.test(install.windows)
  if (kind === "powershell" || !isForPowerShell) return install.windows
  return `powershell -NoProfile -ExecutionPolicy Bypass -Command "${install.windows}"`
}

/** The same with a fresh login shell behind it, which sees what the installer added to the PATH. */
export function installRun(agent: CliAgent, platform: string, kind: ShellKind = defaultKind(platform)): string {
  const line = installLine(agent, platform, kind)
  const restarts = kind === "wsl" || (kind === "posix" && platform !== "win32")
  return restarts ? `${line} && exec "$SHELL" -l` : line
}

export interface TerminalAgent extends CliAgent {
  /** A login shell finds its command. */
  installed: boolean
  /** It has the app's tools, in every project. */
  connected: boolean
}

/** Every agent with what is known of it, those that can start at once first. */
export function terminalAgents(
  installed: Readonly<Record<string, boolean>>,
  connected: Readonly<Record<string, boolean>>,
): TerminalAgent[] {
  const rank = (agent: TerminalAgent) => (agent.installed ? (agent.connected ? 0 : 1) : 2)
  return CLI_AGENTS.map((agent) => ({
    ...agent,
    installed: installed[agent.target] === true,
    connected: connected[agent.target] === true,
  })).sort((a, b) => rank(a) - rank(b))
}

/** Changes to a folder and starts an agent there, as one types it into the platform's usual shell. */
export function startLine(folder: string, command: string, platform: string): string {
  // PowerShell takes typographic quotes for plain ones.
  if (platform === "win32") return `cd "${folder.replace(/[`"$\u201C-\u201E]/g, "`$&")}"; ${command}`
  return `cd '${folder.replaceAll("'", "'\\''")}' && ${command}`
}
