// What every text passes before it leaves the machine: it names no person, no folder of theirs and no key.

export interface RedactContext {
  /** Shown as "~". */
  home?: string
  /** The login name. */
  username?: string
  /** Folders whose names may be personal, shown as "<project>". */
  folders?: readonly string[]
  /** Also hides the names below those folders, but for a file's extension, and all in quotes: for what nobody reads before it is sent. */
  strictPaths?: boolean
}

export function redact(text: string, context: RedactContext = {}): string {
  return redactor(context)(text)
}

/** The same for many texts. */
export function redactor({ home, username, folders = [], strictPaths }: RedactContext): (text: string) => string {
  const longestFirst = [...new Set(folders)].sort((a, b) => b.length - a.length)
  const rules = [
    ...longestFirst.flatMap((folder) => folderRules(folder, "<project>")),
    ...folderRules(home, "~"),
    ...SECRETS,
    ...ELSEWHERE,
    ...(strictPaths ? [NAMES_BELOW, MEDIA, QUOTED, VIDEO] : []),
    ...userRules(username),
  ]
  return (text) => rules.reduce((text, [pattern, replacement]) => text.replace(pattern, replacement), text)
}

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
