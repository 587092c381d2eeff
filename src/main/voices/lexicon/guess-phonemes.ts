import type { Lexicon } from "./lexicon"

// How an English word that no lexicon has most likely sounds: by the known words in it, and by its spelling elsewhere.

/** The first spelling that a word goes on with counts. */
const SPELLINGS: readonly (readonly [string, string])[] = (
  "tion=ʃ ə n|sion=ʒ ə n|eigh=A|ough=O|augh=ɔ|tch=ʧ|dge=ʤ|igh=I|sch=s k|que=k|ture=ʧ ɚ|ch=ʧ|sh=ʃ|th=θ|ph=f|wh=w|ck=k|" +
  "ng=ŋ|qu=k w|gh=ɡ|kn=n|wr=ɹ|ee=i|ea=i|oo=u|ou=W|ow=O|oi=Y|oy=Y|ai=A|ay=A|au=ɔ|aw=ɔ|ei=A|ey=A|ie=i|ue=u|ew=u|oa=O|" +
  "ar=ɑ ɹ|er=ɚ|ir=ɚ|ur=ɚ|or=ɔ ɹ|a=æ|e=ɛ|i=ɪ|o=ɑ|u=ʌ|y=ɪ|b=b|c=k|d=d|f=f|g=ɡ|h=h|j=ʤ|k=k|l=l|m=m|n=n|p=p|r=ɹ|s=s|" +
  "t=t|v=v|w=w|x=k s|z=z"
)
  .split("|")
  .map((row) => row.split("=") as [string, string])

const LONG_VOWELS: Record<string, string> = { a: "A", e: "i", i: "I", o: "O", u: "u", y: "I" }
const LAST_LETTERS: Record<string, string> = { y: "i", o: "O", a: "ə", i: "i" }
const VOWEL = /[æɑəɛɪiuʊʌɜɔAIOWYɚᵊᵻ]/u
const STRESS = /[ˈˌ]/gu

/** Known words of such a length make up longer ones: "room" in the name of a place, but no "a" or "is". */
const PART = { shortest: 4, longest: 16 }

interface Piece {
  length: number
  phonemes: string
}

export function guessPhonemes(word: string, lexicon: Lexicon): string {
  const letters = word.toLowerCase().replace(/[^a-z]/g, "")
  /** The reading with the fewest pieces up to each letter. */
  const best: ({ pieces: number; said: string[] } | undefined)[] = [{ pieces: 0, said: [] }]
  for (let at = 0; at < letters.length; at++) {
    const here = best[at]
    if (!here) continue
    for (const { length, phonemes } of [...knownWords(letters, at, lexicon), spelled(letters, at)]) {
      const there = best[at + length]
      if (there && there.pieces <= here.pieces + 1) continue
      best[at + length] = { pieces: here.pieces + 1, said: phonemes ? [...here.said, phonemes] : here.said }
    }
  }
  const phonemes = best[letters.length]!.said.join(" ").split(" ")
  const stressed = phonemes.findIndex((phoneme) => VOWEL.test(phoneme))
  return (stressed < 0 ? phonemes : phonemes.toSpliced(stressed, 0, "ˈ")).join(" ")
}

function knownWords(letters: string, at: number, lexicon: Lexicon): Piece[] {
  const pieces: Piece[] = []
  for (let length = Math.min(PART.longest, letters.length - at); length >= PART.shortest; length--) {
    const known = lexicon.get(letters.slice(at, at + length))
    if (known) pieces.push({ length, phonemes: known.replace(STRESS, "").trim().replace(/\s+/g, " ") })
  }
  return pieces
}

/** How the spelling at a place sounds. */
function spelled(word: string, at: number): Piece {
  const [letter = "", next = ""] = word.slice(at, at + 2)
  const isLast = at === word.length - 1
  const one = (phonemes: string) => ({ length: 1, phonemes })
  if (letter === "c" && /[eiy]/.test(next)) return one("s")
  if (isLast && letter === "e" && word.length > 3 && /[^aeiou]/.test(word[at - 1]!)) return one("")
  if (letter === "y" && at === 0) return one("j")
  if (isLast && LAST_LETTERS[letter]) return one(LAST_LETTERS[letter])
  const isLong = at === word.length - 3 && word.endsWith("e") && /[^aeiouwy]/.test(next)
  if (isLong && LONG_VOWELS[letter]) return one(LONG_VOWELS[letter])
  const spelling = SPELLINGS.find(([letters]) => word.startsWith(letters, at))
  return spelling ? { length: spelling[0].length, phonemes: spelling[1] } : one("")
}
