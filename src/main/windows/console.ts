import type { ConsoleLine, Page } from "../../shell/shell"
import { type LogLevel, type LogSource, log } from "../log/log"

const LEVELS: Record<string, LogLevel> = {
  "0": "debug",
  "1": "info",
  "2": "warn",
  "3": "error",
  debug: "debug",
  info: "info",
  warn: "warn",
  warning: "warn",
  error: "error",
}

/** Sends what a window's page prints to the app's log, and says when its process ends. */
export function forwardConsole(page: Page, source: LogSource): void {
  page.on("console", (line) => log(LEVELS[line.level] ?? "info", consoleText(line), source))
  page.on("crashed", ({ reason, exitCode }) =>
    log("error", `[${source}] render process gone: ${reason} (exit ${exitCode})`, source),
  )
}

/** The message, with the script's name and line: only a project's code has neither. */
function consoleText({ message, script, line }: ConsoleLine): string {
  return script ? `${message} (${script.split("/").at(-1)}:${line ?? 0})` : `[project] ${message}`
}
