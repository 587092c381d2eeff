import type { Access } from "../../calls/named-files"
import type { Reach } from "./gate"
import { shellWords } from "./shell-words"

// The paths that a command line names, and whether it changes them. Best effort: only a sandbox stops a path that a
// script builds while it runs.

/** Commands that change the files they are given; any other is taken to read them. */
const WRITERS = new Set([
  ...["rm", "rmdir", "mv", "cp", "mkdir", "touch", "tee", "chmod", "chown", "ln", "truncate", "dd", "install"],
  ...["rsync", "unlink", "shred", "sed"],
])
/** Words that run the next word as the command. */
const PREFIXES = new Set(["sudo", "env", "time", "nice", "nohup", "exec", "command", "xargs", "builtin"])
/** Commands that first take a pattern, which looks like a path as often as not. */
const MATCHERS = new Set(["sed", "gsed", "grep", "egrep", "fgrep", "rg"])
const COMMAND_ENDS = new Set([";", "|", "||", "&", "&&", "(", ")", "\n"])
const KEYWORDS = new Set(["{", "}", "!", "do", "then", "else"])
const DEPTH_MAX = 2

export function shellReaches(command: string, depth = 0): Reach[] {
  const reaches: Reach[] = []
  let expectsCommand = true
  let access: Access = "read"
  let redirection: Access | undefined
  let patterns: Patterns | undefined

  for (const token of shellWords(command)) {
    const { text } = token
    if (token.kind === "operator") {
      if (/^[<>]/.test(text)) redirection = text.startsWith(">") && !text.endsWith("&") ? "write" : "read"
      else if (COMMAND_ENDS.has(text) || /^[;|&]+$/.test(text)) {
        expectsCommand = true
        access = "read"
      }
    } else if (redirection) {
      if (looksLikePath(text)) reaches.push({ path: globRoot(text), access: redirection })
      redirection = undefined
    } else if (expectsCommand) {
      const assigned = /^[A-Za-z_]\w*=(.*)$/s.exec(text)?.[1]
      const name = text.split(/[\\/]/).at(-1)!
      if (assigned !== undefined) {
        if (looksLikePath(assigned)) reaches.push({ path: assigned, access: "read" })
      } else if (!KEYWORDS.has(text) && !PREFIXES.has(name)) {
        expectsCommand = false
        access = WRITERS.has(name) ? "write" : "read"
        patterns = MATCHERS.has(name) ? new Patterns() : undefined
      }
    } else if (patterns?.takes(text)) {
      for (const path of filesOfScript(text)) reaches.push({ path, access })
    } else {
      if (token.quoted && depth < DEPTH_MAX) reaches.push(...shellReaches(text, depth + 1))
      for (const path of pathsOfArgument(text)) reaches.push({ path: globRoot(path), access })
    }
  }
  return reaches
}

/** Tells the patterns among a matcher's arguments: the first word, or those that flags give. */
class Patterns {
  #awaits: "first" | "next" | "none" = "first"

  takes(word: string): boolean {
    if (this.#awaits === "next") {
      this.#awaits = "none"
      return true
    }
    if (/^(-[A-Za-z]*e|--expression|--regexp)$/.test(word)) {
      this.#awaits = "next"
      return false
    }
    const isAttached = /^(-e.|--(expression|regexp)=)/.test(word)
    const isFirst = this.#awaits === "first" && word !== "" && !word.startsWith("-")
    // With a file of patterns all words are files.
    if (isAttached || isFirst || /^(-f|--file)/.test(word)) this.#awaits = "none"
    return isAttached || isFirst
  }
}

/** What a script of sed reads and writes by commands of its own. */
function filesOfScript(script: string): string[] {
  const named = script.matchAll(/(?:^|[\s;{}/$\d])[rRwW]\s+([^\s;}]+)/g)
  return Array.from(named, ([, path]) => path!).filter(looksLikePath)
}

function pathsOfArgument(word: string): string[] {
  if (word.includes("://")) return []
  const flag = /^--?[A-Za-z][\w-]*=(.+)$/s.exec(word) ?? /^-[A-Za-z](.+)$/s.exec(word)
  if (!flag && word.startsWith("-")) return []
  const text = flag?.[1] ?? word
  return looksLikePath(text) ? [text] : embeddedPaths(text)
}

/** A plain relative name is none: it lies under the working folder. */
export function looksLikePath(text: string): boolean {
  return looksAbsolute(text) || /(^|[\\/])\.\.($|[\\/])/.test(text)
}

export function looksAbsolute(text: string): boolean {
  return /^(\/|~($|[\\/])|\$HOME|\$\{HOME\}|[A-Za-z]:[\\/])/.test(text)
}

/** The folder under which everything that a pattern can match lies. */
export function globRoot(pattern: string): string {
  // The braces of a variable are no pattern.
  const [home] = /^\$\{HOME\}/.exec(pattern) ?? [""]
  const rest = pattern.slice(home.length)
  const wildcard = rest.search(/[*?[{]/)
  if (wildcard < 0) return pattern
  return home + (/^.*[\\/]/s.exec(rest.slice(0, wildcard))?.[0] ?? (home ? "" : "."))
}

const EMBEDDED = new RegExp(
  [
    "(?<=^|[\\s'\"`([{=,@])", // never after a letter or a colon, so that sed scripts and URLs hold none
    "(?:(?:~|\\$HOME|\\$\\{HOME\\})(?:[\\\\/][^END]*|(?=[END]|$))",
    "|/(?!/)[^END]+",
    "|\\.\\.[\\\\/][^END]*",
    "|[A-Za-z]:\\\\[^END]+)",
  ]
    .join("")
    .replaceAll("END", "\\s'\"`;|&()<>,\\]}"),
  "g",
)

/** Paths written inside a text, such as code that is handed to an interpreter. */
function embeddedPaths(text: string): string[] {
  return text.match(EMBEDDED) ?? []
}
