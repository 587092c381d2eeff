import { existsSync, readFileSync } from "node:fs"
import { dirname, join } from "node:path"
import { ifUnreadable } from "../files/if-missing"

// On Windows, package managers install a program as a `.cmd` shim, which only the command interpreter can start.

const CLAUDE_SCRIPT = join("@anthropic-ai", "claude-code", "cli.js")

export function needsShell(path: string): boolean {
  return process.platform === "win32" && /\.(cmd|bat)$/i.test(path)
}

/** The interpreter reads the line twice, once to run the shim and once where the shim passes its arguments on. */
export function quoteArg(arg: string): string {
  if (/^[\w./:=@\\-]+$/.test(arg)) return arg
  const quoted = arg.replace(/(\\*)"/g, '$1$1\\"').replace(/(\\+)$/, "$1$1")
  return `"${quoted}"`.replace(/[()[\]%!^"`<>&|;, *?]/g, "^^^$&")
}

/** How to run the script behind Claude Code's shim directly, which keeps every argument away from the interpreter. */
export function resolveScriptShim(path: string): { command: string; args: string[] } | undefined {
  if (process.platform !== "win32" || !/\.cmd$/i.test(path)) return undefined
  const folder = dirname(path)
  const places = [
    join(folder, "node_modules", CLAUDE_SCRIPT),
    join(dirname(folder), "lib", "node_modules", CLAUDE_SCRIPT),
    scriptNamedIn(path),
  ]
  const script = places.find((place) => place && existsSync(place))
  return script ? { command: "node", args: [script] } : undefined
}

function scriptNamedIn(path: string): string | undefined {
  try {
    const named = /"%(?:~dp0|dp0%)\\([^"]*cli\.js)"/i.exec(readFileSync(path, "utf8"))?.[1]
    return named && join(dirname(path), named)
  } catch (error) {
    return ifUnreadable(undefined)(error)
  }
}
