import { readFile } from "node:fs/promises"
import { groupBy } from "../../../shared/group-by"
import type { ProbeResult } from "../../../shared/media/probe"
import { ifUnreadable } from "../../files/if-missing"
import { log } from "../../log/log"
import { grabFrame } from "../frames/grab-frame"
import { keyFrames } from "../frames/key-frames"
import { nearTimes, type Pass, PNG_END, readPasses } from "../frames/passes"
import { cacheFile, cacheKey, keepInCache } from "../media-cache"
import { probe } from "../probe"
import { type Asked, Together } from "./together"

/** How thumbnails are made. Another name makes them all anew, when pictures are turned or coloured by other rules. */
const LOOK = "upright, in the film's colours"

/**
 * A small picture of a clip at a time, as a data address; null where there is none. It may be so many
 * seconds earlier or later, where that is quicker.
 */
export async function clipThumbnail(
  projectDir: string,
  path: string,
  time: number,
  maxHeight = 48,
  [earlyS, lateS]: readonly [earlyS: number, lateS: number] = [0, 0],
): Promise<string | null> {
  // Filmstrips of every zoom share the pictures of a half-second grid.
  const at = Math.max(0, Math.round(time * 2) / 2)
  const name = [at, maxHeight, ...(earlyS + lateS > 0 ? [earlyS, lateS] : []), LOOK].join(":")
  const cached = await cacheFile(projectDir, "thumbs", `${await cacheKey(path, name)}.png`)
  const kept = await readFile(cached).catch(ifUnreadable(undefined))
  const isWhole = kept?.subarray(-PNG_END.length).equals(PNG_END)
  const png = isWhole ? kept : await newThumbnail(path, { time: at, earlyS, lateS, maxHeight })
  if (!png) return null
  if (png !== kept) await keepInCache(cached, png)
  return `data:image/png;base64,${png.toString("base64")}`
}

async function newThumbnail(path: string, moment: Moment): Promise<Buffer | undefined> {
  try {
    return await pictures.ask(path, moment)
  } catch (error) {
    log("warn", `[thumb] ${path} @${moment.time}: ${(error as Error).message}`)
  }
}

/** A time in a film, and how many seconds earlier or later its picture may be, if that is quicker to have. */
interface Moment {
  time: number
  earlyS: number
  lateS: number
  maxHeight: number
}

type AskedPicture = Asked<Moment, Buffer>

interface FilmPass extends Pass {
  share: number
  asked: AskedPicture[]
  /** Who asked for the picture at each time. */
  askedAt: Map<number, AskedPicture[]>
}

const pictures = new Together({
  atOnce: 2,
  async plan(asked: readonly AskedPicture[]): Promise<FilmPass[]> {
    const films = groupBy(asked, ({ path, what }) => `${what.maxHeight} ${path}`)
    return (await Promise.all([...films.values()].map(passesOf))).flat()
  },
  async read(passes) {
    const waiting = new Set(passes.flatMap(({ asked }) => asked))
    const take = ({ askedAt }: FilmPass, time: number, png: Buffer) => {
      for (const one of askedAt.get(time)!) {
        waiting.delete(one)
        one.answer(png)
      }
    }
    if (waiting.size > 1) await readPasses(passes, take).catch(() => {})
    // What didn't come on the way may still be had by itself, or tells why not.
    for (const { path, maxHeight, askedAt } of passes) {
      for (const [time, asked] of askedAt) {
        if (!asked.some((one) => waiting.has(one))) continue
        const png = grabFrame(path, time, { maxHeight, isQuick: true })
        for (const { answer, fail } of asked) png.then(answer, fail)
        await png.catch(() => {})
      }
    }
  },
})

/** Entered here, a film begins with the key frame that lies just before. */
const BEHIND_KEY_S = 0.12

/** The passes that read a film for all who ask: at the nearest key frame for each moment that one will do for. */
async function passesOf(asked: readonly AskedPicture[]): Promise<FilmPass[]> {
  const { path, what } = asked[0]!
  const [keys, film] = await Promise.all([keyFrames(path), probe(path).catch(ifUnreadable(undefined))])
  const askedAt = groupBy(asked, ({ what: { time, earlyS, lateS } }) => {
    // One try tells why a file can't be read.
    if (film?.type === "other") return 0
    const near = (keys ?? []).filter((key) => key >= time - earlyS && key <= time + lateS)
    const [nearest] = near.sort((a, b) => Math.abs(a - time) - Math.abs(b - time))
    if (nearest !== undefined) return nearest + BEHIND_KEY_S
    // Behind its end a film shows its last frame for ever.
    return Math.min(time, film?.duration ?? time)
  })
  return nearTimes([...askedAt.keys()], keys).map((times) => {
    const here = new Map(times.map((time) => [time, askedAt.get(time)!]))
    const pass = { path, times, maxHeight: what.maxHeight, isQuick: true }
    return { ...pass, share: shareOf(film), askedAt: here, asked: [...here.values()].flat() }
  })
}

/** Each film that is open takes memory by its size: so many millions of pixels fit into a start. */
const MOST_MEGAPIXELS = 16
const MOST_PASSES = 8

/** A film that may fail has a start by itself. */
function shareOf({ tracks, damage }: Partial<ProbeResult> = {}): number {
  const [picture, ...others] = tracks?.filter(({ type }) => type === "video") ?? []
  if (!picture?.width || !picture.height || others.length > 0 || damage) return 1
  return Math.max(1 / MOST_PASSES, (picture.width * picture.height) / 1e6 / MOST_MEGAPIXELS)
}
