// A card holds hundreds of clips, pictures or sounds that were written alike. ffprobe reads the first of them, and of the
// others only the numbers are read that differ. What it told of the first shows whether those are read as it would.

import { basename } from "node:path"
import { isDeepStrictEqual } from "node:util"
import pLimit from "p-limit"
import type { ProbeResult } from "../../../shared/media/probe"
import { type Clip, openClip } from "./clip"
import { openPicture } from "./picture"
import { openSound } from "./sound"

interface First {
  told: ProbeResult
  texts: string[]
}

/** What was told of the first clip of each likeness; nothing where the others can't be read by it. */
const firsts = new Map<string, Promise<First | undefined>>()
const MOST_FIRSTS = 1000

/** Thousands may be asked for at once, and no program may open that many. */
const look = pLimit(16)

/** What a file is, by `read` where no other is known that is like it. */
export async function readAlike(path: string, size: number, read: () => Promise<ProbeResult>): Promise<ProbeResult> {
  const clip = await look(
    async () => (await openClip(path, size)) ?? (await openPicture(path, size)) ?? openSound(path, size),
  )
  if (!clip) return read()
  const known = firsts.get(clip.likeness)
  const first = known && (await known)
  const told = first && byFirst(first, clip)
  if (told) return { ...told, name: basename(path), path, size }
  // The others may be clearer by this one.
  const result = read()
  if (firsts.size > MOST_FIRSTS) firsts.clear()
  firsts.set(
    clip.likeness,
    result.then(
      (told) => {
        const first = { told, texts: clip.texts }
        return !told.damage && isDeepStrictEqual(byFirst(first, clip), told) ? first : undefined
      },
      () => undefined,
    ),
  )
  return result
}

/** Nothing where it can't be known what ffprobe would tell. */
function byFirst(first: First, clip: Clip): ProbeResult | undefined {
  const tags = tagsOf(first, clip)
  const { tracks, ...film } = clip.own
  return (
    tags && {
      ...first.told,
      ...film,
      ...(first.told.tags && { tags }),
      tracks: first.told.tracks.map((track) => ({ ...track, ...tracks[track.id] })),
    }
  )
}

/** Tags that tell of the container, which is the same. */
const BRANDS = /^(major_brand|minor_version|compatible_brands)$/

/** The first clip shows which tags are made of which text. */
function tagsOf({ told, texts }: First, clip: Clip): Record<string, string> | undefined {
  const known = Object.entries(told.tags ?? {}).filter(([name]) => !BRANDS.test(name))
  const names = texts.map((text) => known.flatMap(([name, value]) => (value === text ? [name] : [])))
  const tags = { ...told.tags }
  for (const [i, text] of clip.texts.entries()) for (const name of names[i]!) tags[name] = text
  Object.assign(tags, clip.counted)
  // Two that were the same in the first can differ here, and of one that is no tag there it isn't known what it would be.
  const isClear = clip.texts.every(
    (text, i) => (names[i]!.length > 0 || text === texts[i]) && names[i]!.every((name) => tags[name] === text),
  )
  return isClear ? tags : undefined
}
