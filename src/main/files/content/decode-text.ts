import { isUtf8 } from "node:buffer"
import chardet from "chardet"
import { decode, encodingExists } from "iconv-lite"

const WESTERN = "windows-1252"
/** A few letters fit many encodings, and most such files are from Western Europe. */
const WESTERN_BONUS = 1.5
/** As much is said of every encoding that a few letters could be. */
const UNSURE = 10

/** So many bytes tell it. */
const ENOUGH = 2 ** 20

/** A text of whatever age and program: its bytes tell in which encoding it was written. */
export function decodeText(bytes: Uint8Array): string {
  // English in UTF-16 could be UTF-8 with a zero behind each letter.
  if (isUtf8(bytes) && !bytes.includes(0)) return decode(bytes, "utf-8")
  const guesses = chardet.analyse(bytes.subarray(0, ENOUGH)).map(({ name, confidence }) => {
    const isWestern = name === WESTERN || name === "ISO-8859-1"
    return { name: isWestern ? WESTERN : name, likelihood: confidence * (isWestern ? WESTERN_BONUS : 1) }
  })
  for (const { name, likelihood } of guesses.sort((a, b) => b.likelihood - a.likelihood)) {
    const text = likelihood > UNSURE && encodingExists(name) ? decode(bytes, name) : undefined
    if (text && !text.includes("\uFFFD")) return text
  }
  return decode(bytes, WESTERN)
}
