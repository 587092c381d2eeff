// The lines that keep the project from building.

export interface Mistake {
  /** Counted from 1. */
  line: number
  text: string
}

/** The bundler says "index.tsx:12:4: There is no ./cut", and the parser "index.tsx: Unexpected token (12:4)". */
const SAID = [/^:(?<line>\d+):\d+: (?<text>.*)/, /^: (?<text>.*) \((?<line>\d+):\d+\)$/]

/** Those of one file among what the build says. */
export function mistakesIn(file: string, error: string | null): Mistake[] {
  const ofFile = (error ?? "").split("\n").filter((said) => said.startsWith(`${file}:`))
  return ofFile.flatMap((said) => {
    const about = said.slice(file.length)
    const { line, text = "" } = SAID.map((form) => form.exec(about)?.groups).find(Boolean) ?? {}
    return line ? [{ line: Number(line), text }] : []
  })
}
