// What every text passes before it leaves the machine: it names no person, no folder of theirs and no key.

export interface RedactContext {
  /** Shown as "~". */
  home?: string
  /** The login name. */
  username?: string
  /** Folders whose names may be personal, shown as "<project>". */
  folders?: readonly string[]
  /** What films, files and people are called, shown as "…". */
  names?: readonly string[]
  /** Also hides the names below those folders, but for a file's extension, and all in quotes: for what nobody reads before it is sent. */
  strictPaths?: boolean
}

export function redact(text: string, context: RedactContext = {}): string {
  return redactor(context)(text)
}

/** The same for many texts. */
export function redactor(context: RedactContext): (text: string) => string {
  const { home, username, folders = [], names = [], strictPaths } = context
  const longestFirst = [...new Set(folders)].sort((a, b) => b.length - a.length)
  const places = [...longestFirst.flatMap((folder) => folderRules(folder, "<project>")), ...folderRules(home, "~")]
  const hideNames = nameHider(names)
  const rules = [
    ...SECRETS,
    ...ELSEWHERE,
    ...(strictPaths ? [NAMES_BELOW, MEDIA, QUOTED, VIDEO] : []),
    ...userRules(username),
  ]
  // A name may have blanks, and no path shows by its look where it goes on behind one.
  return (text) => applied(rules, hideNames(applied(places, text)))
}

const applied = (rules: readonly Rule[], text: string) =>
  rules.reduce((text, [pattern, replacement]) => text.replace(pattern, replacement), text)

type Rule = readonly [pattern: RegExp, replacement: string]

const SECRETS: readonly Rule[] = [
  // Of voice services and models.
  [/\bsk[-_][\w-]{16,}/g, "[key]"],
  // Of Google: keys, what a sign-in gives, and what it is renewed by.
  [
    /\bAIza[\w-]{30,}|\bya29\.[\w.-]{10,}|(?<![\w/])[14]\/\/?0[\w-]{20,}|\bGOCSPX-[\w-]{10,}|\bAQ\.[\w-]{20,}/g,
    "[key]",
  ],
  [/\b(?:gh[opsur]_|github_pat_)\w{20,}/g, "[key]"],
  [/\bxox[abeprs]-[A-Za-z0-9-]{10,}/g, "[key]"],
  [/\beyJ[\w-]{7,}\.[\w-]{10,}\.[\w-]{10,}/g, "[token]"],
  [/\bUC[\w-]{22}(?![\w-])/g, "[channel]"],
  // The app's own keys, and those of uploads that are under way, are long and mixed and have no other form.
  [/(?<![\w-])(?=[\w-]*[A-Z])(?=[\w-]*[a-z])(?=[\w-]*\d)[\w-]{40,}/g, "[key]"],
  [/(bearer|basic)\s+[\w.~+/=-]{8,}/gi, "$1 [token]"],
  [
    /((?:api[_-]?key|(?:access|auth)[_-]?token|token|secret|password|passwd|authorization)["'`]?\s*[:=]\s*["'`]?)[^\s"'`&,;}]+/gi,
    "$1[redacted]",
  ],
  [/([?&](?:key|token|sig|signature|access_token|api_?key)=)[^&\s"'`]+/gi, "$1[redacted]"],
  [/(https?:\/\/)[^\s/@]+@/gi, "$1[credentials]@"],
  // Begins where a run of its characters does, or a long one would be tried from each of them.
  [/(?<![\p{L}\p{N}._%+-])[\p{L}\p{N}._%+-]+@(?:[\p{L}\p{N}-]+\.)+\p{L}{2,}/gu, "[email]"],
]

/** A path may have blanks, but a sentence ends before it would go on in one. */
const PATH_ON =
  "(?:(?:(?![.,;:!?]\\s)[^\\n\"'`<>|*?]){0,120}?(\\.(?=\\d*[a-z])[a-z\\d]{1,5})(?![a-z\\d\\\\/%]|\\.[a-z\\d])|[^\\s\"'`<>()]*)"
const BEFORE_PATH = "(?<=^|[\\s\"'`(\\[{=,;:|]|file:\\/\\/)"

/** Disks, sticks and other people's folders. What every system has of its own stays, for whoever reads the report. */
const ELSEWHERE: readonly Rule[] = [
  [
    new RegExp(
      `${BEFORE_PATH}\\/(?!(?:usr|opt|lib\\w*|etc|s?bin|proc|dev|sys|snap|nix|System|Applications|Library)\\/)[^\\s/"'\`<>()]+\\/${PATH_ON}`,
      "gim",
    ),
    "<folder>/…$1",
  ],
  [new RegExp(`${BEFORE_PATH}(?:[a-z]:[\\\\/]+(?!windows|program)|\\\\\\\\(?=\\w))${PATH_ON}`, "gim"), "<folder>/…$1"],
  [/(?<=^|[\s"'`(=])(?:[a-z]%3A)?%(?:2F|5C)(?!~|<)[^\s"'`<>&)]+/gim, "<folder>/…"],
]

/** A name with spaces goes up to its extension; a dot within it, or in a folder's name, doesn't end it. */
const NAMES_BELOW: Rule = [
  /(~|<project>|\b(?:assets|exports)(?=[\\/]))(?:[\\/]|%2F|%5C)(?:[^\n"'`<>|*?]*?(\.(?=\d*[a-z])[a-z\d]{1,5})(?![a-z\d\\/%]|\.[a-z\d])|[^\s"'`<>]+)/gi,
  "$1/…$2",
]

/** A film can be named without its folder. */
const MEDIA: Rule = [
  /(?<![^\s"'`<>|\\/…])[^\s"'`<>|\\/…]+(\.(?:mp4|mov|m4v|mkv|webm|avi|mxf|wav|mp3|m4a|aac|flac|ogg|png|jpe?g|heic|gif|srt|vtt))\b/gi,
  "…$1",
]

/** Sentences quote what people call their scenes, clips and versions. */
const QUOTED: Rule = [/"[^"\n]+"/g, '"…"']

/** What was published leads to who did it. */
const VIDEO: Rule = [/\b(youtube video|replaced by|beside|done:) [\w-]{11}(?![\w-])/g, "$1 [video]"]

/** Hides each name where no letter or digit touches it: one of several words however it is written, others as they are. */
function nameHider(names: readonly string[]): (text: string) => string {
  const byFirstWord = new Map<string, Set<string>>()
  for (const name of names.flatMap((name) => [name, encodeURIComponent(name.toWellFormed())])) {
    const [first] = name.match(WORD) ?? []
    const known = name.slice(name.indexOf(first ?? "")).trimEnd()
    if (!first || known.length < 3) continue
    const key = first.toLowerCase()
    byFirstWord.set(key, (byFirstWord.get(key) ?? new Set()).add(known))
  }
  return (text) => {
    let shown = ""
    let at = 0
    for (const { 0: word, index } of text.matchAll(WORD)) {
      if (index < at) continue
      const fitting = [...(byFirstWord.get(word.toLowerCase()) ?? [])].filter((name) => stands(name, text, index))
      if (fitting.length === 0) continue
      shown += `${text.slice(at, index)}…`
      at = index + Math.max(...fitting.map(({ length }) => length))
    }
    return shown + text.slice(at)
  }
}

const WORD = /[\p{L}\p{N}]+/gu

function stands(name: string, text: string, at: number): boolean {
  const there = text.slice(at, at + name.length)
  const isSame = there === name || (/[\s%]/.test(name) && there.toLowerCase() === name.toLowerCase())
  return isSame && !/^[\p{L}\p{N}]/u.test(text.slice(at + name.length, at + name.length + 2))
}

/** A folder as it is written, and as it stands in an address and in an address's query. */
function folderRules(folder = "", placeholder: string): Rule[] {
  const path = folder.replace(/[\\/]+$/, "")
  if (folder.length <= 3 || !path) return []
  const flags = /^[a-z]:/i.test(path) ? "gi" : "g"
  const slashed = path.replaceAll("\\", "/")
  const written = escaped(slashed)
    .replace(/(?<!^)\/+/g, "[\\\\/]+")
    .replace(/^\//, "[\\\\/]")
  const inAddress = encodeURI(slashed.toWellFormed())
  const inQuery = encodeURIComponent(slashed.toWellFormed())
  const isRooted = inQuery.startsWith("%2F")
  return [
    [new RegExp(`${written}(?=$|[\\\\/\\s"'\`)\\]}>,;:])`, flags), placeholder],
    ...(inAddress === slashed ? [] : [encodedRule(inAddress, placeholder, flags)]),
    ...(inQuery === slashed ? [] : [encodedRule(inQuery, isRooted ? `%2F${placeholder}` : placeholder, flags)]),
  ]
}

const encodedRule = (folder: string, placeholder: string, flags: string): Rule => [
  new RegExp(`${escaped(folder)}(?![\\w.~-])`, flags),
  placeholder,
]

/** Where no letter or digit touches it: "ada", and not "adamant". In an address a slash may stand as "%2F". */
function userRules(name = ""): Rule[] {
  if (name.length < 3) return []
  const start = "(?:(?<![\\p{L}\\p{N}])|(?<=%[0-9A-F]{2}))"
  return [[new RegExp(`${start}${escaped(name)}(?![\\p{L}\\p{N}])`, "giu"), "<user>"]]
}

const escaped = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&")
