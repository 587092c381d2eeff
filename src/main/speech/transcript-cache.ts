import { createHash } from "node:crypto"
import { createReadStream } from "node:fs"
import { join } from "node:path"
import { isRecord } from "../../shared/is-record"
import { readJson } from "../files/content/json"
import { ifUnreadable } from "../files/if-missing"
import { writeFileAtomic } from "../files/writing/write-file"
import type { HostTranscript } from "../model-process/words/transcribe"

// A transcript is kept by what it was made from, so no sound is recognized twice in the same way. Its times count from
// the start of that sound, wherever it was cut from.

/** Everything but the sound that a transcript depends on, in this order. */
export type MadeWith = readonly (object | string | false | undefined)[]

export class TranscriptCache {
  constructor(private readonly dir: string) {}

  /** The file for the transcript of a sound. It is read in pieces, which holds up nobody. */
  async fileFor(sound: string, madeWith: MadeWith): Promise<string> {
    const hash = createHash("sha256")
    for await (const piece of createReadStream(sound, { highWaterMark: 1 << 20 })) hash.update(piece)
    for (const part of madeWith) if (part) hash.update(typeof part === "string" ? part : JSON.stringify(part))
    return join(this.dir, `aligned-v4-${hash.digest("hex")}.json`)
  }

  async read(file: string): Promise<HostTranscript | undefined> {
    const cached = await readJson<unknown>(file, undefined).catch(ifUnreadable(undefined))
    return isTranscript(cached) ? cached : undefined
  }

  write = (file: string, transcript: HostTranscript): Promise<void> => writeFileAtomic(file, JSON.stringify(transcript))
}

const isTranscript = (value: unknown): value is HostTranscript =>
  isRecord(value) &&
  typeof value.quality === "string" &&
  Array.isArray(value.segments) &&
  value.segments.every((segment) => isRecord(segment) && Array.isArray(segment.words))
