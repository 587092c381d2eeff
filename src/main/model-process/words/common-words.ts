import list from "./common-words.json"

let words: Set<string> | undefined

/** Whether somebody probably meant the word as it was heard. It knows those of six letters and more. */
export function isCommonWord(key: string): boolean {
  words ??= new Set(list.split(" "))
  return words.has(key)
}
