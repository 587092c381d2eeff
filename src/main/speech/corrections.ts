// What people correct in a scene's words. They write it into the words themselves, so it is told by what was heard there,
// and goes into every later reading: no cut takes it back.

import { diffArrays } from "diff"

/** What is really said where a word was heard: another one, that one and more, or nothing. */
export interface Correction {
  /** The words on both sides, as they were heard; empty at an end. */
  before: string
  heard: string
  after: string
  said: string[]
}

/** Finds what was corrected in words as they were heard. */
export function correctionsIn(heard: readonly string[], corrected: readonly string[]): Correction[] {
  const said = heard.map((word) => [word])
  /** The words until here are compared, and the last ones of them may wait for what stands in their place. */
  let at = 0
  let gone = 0
  for (const { value, added, removed } of diffArrays([...heard], [...corrected])) {
    if (added) {
      // One for one; what is more belongs to the last of them, and a word that was missed to the one before it.
      if (at === 0) said[0]?.unshift(...value)
      else for (const [i, word] of value.entries()) said[at - gone + Math.min(i, gone - 1)]!.push(word)
      gone = 0
      continue
    }
    if (removed) for (let i = at; i < at + value.length; i++) said[i] = []
    gone = removed ? value.length : 0
    at += value.length
  }
  return heard.flatMap((word, i) => {
    const isAsHeard = said[i]!.length === 1 && said[i]![0] === word
    return isAsHeard ? [] : { before: heard[i - 1] ?? "", heard: word, after: heard[i + 1] ?? "", said: said[i]! }
  })
}

/** Finds them where nobody knows what was heard then: a single word that reads otherwise now, between the same ones. */
export function likelyCorrections(heard: readonly string[], written: readonly string[]): Correction[] {
  const changes = diffArrays([...heard], [...written])
  let at = 0
  return changes.flatMap(({ value, added, removed }, i) => {
    const place = at
    if (!added) at += value.length
    const said = removed && changes[i + 1]?.added ? changes[i + 1]!.value : []
    if (value.length !== 1 || said.length !== 1) return []
    return { before: heard[place - 1] ?? "", heard: value[0]!, after: heard[place + 1] ?? "", said }
  })
}

/** By the places in other heard words where they belong, and those whose words aren't among them. */
export interface Placed {
  said: ReadonlyMap<number, readonly string[]>
  left: Correction[]
}

/** Beside a cut a word has another neighbour, so one that is the same is enough. */
export function placeCorrections(heard: readonly string[], corrections: readonly Correction[]): Placed {
  const words = heard.map(bare)
  const said = new Map<number, readonly string[]>()
  const left = corrections.filter((correction) => {
    const [before, word, after] = [correction.before, correction.heard, correction.after].map(bare)
    let best = { place: -1, fit: 0 }
    for (let place = words.indexOf(word!); place >= 0; place = words.indexOf(word!, place + 1)) {
      const fit = Number((words[place - 1] ?? "") === before) + Number((words[place + 1] ?? "") === after)
      if (fit > best.fit && !said.has(place)) best = { place, fit }
    }
    if (best.place >= 0) said.set(best.place, correction.said)
    return best.place < 0
  })
  return { said, left }
}

/** Recognizers end a sentence wherever the sound does. */
const bare = (word: string) => word.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, "") || word
