// The languages that the models for all of them know, by the codes that they use.

export const WHISPER_LANGUAGES: ReadonlySet<string> = new Set(
  [
    "af am ar as az ba be bg bn bo br bs ca cs cy da de el en es et eu fa fi fo fr gl gu ha haw he hi hr ht hu hy id is",
    "it ja jw ka kk km kn ko la lb ln lo lt lv mg mi mk ml mn mr ms mt my ne nl nn no oc pa pl ps pt ro ru sa sd si sk",
    "sl sn so sq sr su sv sw ta te tg th tk tl tr tt uk ur uz vi yi yo zh",
  ].flatMap((line) => line.split(" ")),
)

/** Standard codes that the models have under another one. */
const SAME_LANGUAGE = new Map([
  ["jv", "jw"],
  ["iw", "he"],
  ["nb", "no"],
])

/** The models' code for a language that somebody names, as in "pt-BR"; nothing for one that they don't know. */
export function whisperLanguage(value: string): string | undefined {
  const [code = ""] = value.trim().toLowerCase().split(/[-_]/)
  const known = SAME_LANGUAGE.get(code) ?? code
  return WHISPER_LANGUAGES.has(known) ? known : undefined
}

/** What people call a language that the models know by this code. */
export function languageName(code: string): string {
  const standard = [...SAME_LANGUAGE].find(([, known]) => known === code)?.[0] ?? code
  return new Intl.DisplayNames("en", { type: "language" }).of(standard) ?? code
}
