// What the system, the network and libraries say of a failure is written for programs. This is what people read instead.

type Words = (...found: string[]) => string

const CHECK = "Check the connection, and try again."

/** What the system says of a file: "ENOENT: no such file or directory, open '/film/a.mp4'". */
const OF_FILES: Readonly<Record<string, (path: string) => string>> = {
  ENOENT: (path) => `${path} is not there`,
  EACCES: (path) => `Pelmor is not allowed to use ${path}`,
  EPERM: (path) => `Pelmor is not allowed to use ${path}`,
  EEXIST: (path) => `${path} is there already`,
  EBUSY: (path) => `${path} is in use by another program`,
  ETXTBSY: (path) => `${path} is in use by another program`,
  EISDIR: (path) => `${path} is a folder`,
  ENOTDIR: (path) => `${path} is not in a folder`,
  EIO: (path) => `${path} can't be read or written, and its disk may be damaged`,
  ENAMETOOLONG: () => "the name is too long for this disk",
  EMFILE: () => "too many files are open: close other programs",
  ENFILE: () => "too many files are open: close other programs",
  ENOSPC: () => "the system can't watch any more folders",
}

/** What to do stands behind it only where nothing else is said. */
const SAID: readonly (readonly [said: RegExp, words: Words, advice?: string])[] = [
  [
    /\b(E[A-Z]{2,}): [^,'\n]+(?:, \w+)?(?: '([^'\n]*)')?(?: -> '([^'\n]*)')?/g,
    (all, code = "", path = "", target = "") => OF_FILES[code]?.(target || path || "the file") ?? all,
  ],
  [/\bspawn (\S+) ENOENT\b/g, (_, program) => `${program} is not installed`],
  [/\bspawn (\S+) E(?:ACCES|PERM)\b/g, (_, program) => `${program} is not allowed to run`],
  [/\bgetaddrinfo (?:ENOTFOUND|EAI_AGAIN)(?: (\S+))?/g, (_, host = "the server") => `${host} can't be found`, CHECK],
  [/\bconnect ECONNREFUSED(?: (\S+))?/g, (_, host = "its address") => `nothing answers at ${host}`],
  [
    /\bconnect E(?:TIMEDOUT|HOSTUNREACH|NETUNREACH)(?: (\S+))?/g,
    (_, host = "the server") => `${host} can't be reached`,
    CHECK,
  ],
  [
    /\b(?:read|write) (?:ECONNRESET|EPIPE)\b|\bsocket hang up\b|\bother side closed\b|^terminated$/g,
    () => "the connection broke off",
    CHECK,
  ],
  [/\b(?:TypeError: )?(?:fetch failed|Failed to fetch)\b/g, () => "there is no connection", CHECK],
  [/\b(?:The|This) operation was aborted(?: due to timeout)?/g, () => "it took too long", "Try again."],
  [
    /\bunable to (?:verify the first|get local issuer) certificate\b|\bself[- ]signed certificate(?: in certificate chain)?\b|\bcertificate has expired\b/g,
    () => "the server can't prove who it is, so nothing was sent to it",
  ],
  [/\bUnexpected (?:token|end of JSON|non-whitespace)[^\n]*JSON[^\n]*/g, () => "what came can't be read"],
  [
    /\bPlease check your config!?|\bLoad model from \S+ failed[^\n]*/g,
    () => "the model can't be loaded",
    "Remove it in Settings, and download it again.",
  ],
]

/** A text with such parts said plainly. */
export const inPlainWords = (text: string): string =>
  SAID.reduce((text, [said, words]) => text.replace(said, words), text)

/** Why something failed, as the end of a sentence that says what did. */
export const reasonOf = (error: unknown): string => inPlainWords(saidOf(error)).replace(/\.$/, "")

/** What failed, as all that people are told of it. */
export function sentenceOf(error: unknown): string {
  const text = saidOf(error)
  const plain = inPlainWords(text)
  const whole = SAID.find(([said]) => new RegExp(`^(?:${said.source})$`).test(text))
  if (!whole) return plain
  // A file's, a program's or a server's name stays as it is.
  const sentence = plain.replace(
    /^(?:the|there|nothing|it|what|too)\b/,
    (word) => word.charAt(0).toUpperCase() + word.slice(1),
  )
  return [`${sentence}.`, whole[2]].filter(Boolean).join(" ")
}

/** A request that failed says so alone, and its cause says why. */
function saidOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  const { message, cause } = error
  const isBare = message === "fetch failed" || message === "terminated"
  return (isBare && cause instanceof Error && cause.message) || message
}
