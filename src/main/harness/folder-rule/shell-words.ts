// Cuts a command line into words and operators, as far as finding the paths in it needs.

export type Token =
  | { kind: "operator"; text: string }
  /** A quoted word with spaces may be a command line itself. */
  | { kind: "word"; text: string; quoted: boolean }

export function shellWords(command: string): Token[] {
  const tokens: Token[] = []
  let word: { text: string; quoted: boolean } | undefined
  const endWord = () => {
    if (word) tokens.push({ kind: "word", ...word })
    word = undefined
  }
  const add = (text: string, quoted = false) => {
    word = { text: (word?.text ?? "") + text, quoted: quoted || (word?.quoted ?? false) }
  }

  for (let at = 0; at < command.length; at++) {
    const char = command[at]!
    if (char === '"' || char === "'") {
      const end = command.indexOf(char, at + 1)
      const text = command.slice(at + 1, end < 0 ? undefined : end)
      add(text, /\s/.test(text))
      at = end < 0 ? command.length : end
    } else if (char === "\\") {
      at = Math.min(at + 1, command.length - 1)
      add(command[at]!)
    } else if (/[\n;|&()<>`]/.test(char)) {
      endWord()
      const operator = operatorAt(command, at)
      // In `2>` the number says what is redirected; it is no argument.
      const last = tokens.at(-1)
      if (/[<>]/.test(char) && last?.kind === "word" && /^\d$/.test(last.text)) tokens.pop()
      at += operator.length - 1
      // A command between backticks reads as one of its own.
      tokens.push({ kind: "operator", text: char === "`" ? ";" : operator })
    } else if (/\s/.test(char)) endWord()
    else add(char)
  }
  endWord()
  return tokens
}

function operatorAt(command: string, start: number): string {
  const char = command[start]!
  if (char === "\n") return char
  let end = start + 1
  while (command[end] === char) end++
  if (/[<>]/.test(char) && command[end] === "&") end++
  return command.slice(start, end)
}
