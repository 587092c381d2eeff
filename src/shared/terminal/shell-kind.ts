/**
 * How a shell reads a command line: like sh; like PowerShell; like the Windows prompt; like sh, but in a Linux that sees
 * none of the Windows side's programs; or in its own way, which still runs a plain command.
 */
export type ShellKind = "posix" | "powershell" | "cmd" | "wsl" | "other"

/** What a platform's terminal is taken for while nothing else is known. */
export const defaultKind = (platform: string): ShellKind => (platform === "win32" ? "powershell" : "posix")
