// Files that are there and yet don't show or sound as they should.

import pLimit from "p-limit"
import type { ResolvedInfo, ResolvedMedia } from "../../../shared/media/resolved-media"
import { remember } from "../../../shared/remember"
import { within } from "../../../shared/within"
import { bridge } from "../bridge"

/** What plays or shows a file as it is. Captions, masks and animations read theirs, and say by themselves what is wrong. */
const SHOWS = new Set(["video", "audio", "image", "videoPaint", "imagePaint", "img"])

const PICTURES = new Set(["image", "img", "imagePaint"])

const READABLE: ReadonlySet<ResolvedInfo["type"]> = new Set(["video", "audio", "image", "sequence", "remote"])

/** What is wrong with the file of an element with that tag, as a sentence; nothing for a whole one. */
export async function damageOf(
  tag: string,
  { abs, url, info }: ResolvedMedia & { url: string },
): Promise<string | undefined> {
  if (!SHOWS.has(tag)) return undefined
  if (info.damage) return info.damage.reason
  if (!READABLE.has(info.type)) return "It is no picture, film or sound."
  if (info.type === "sequence") return tag === "audio" ? "It is a folder of pictures, which make no sound." : undefined
  if (info.type === "remote") return PICTURES.has(tag) ? unreachable(url) : undefined
  if (info.type === "video" || info.type === "audio") return bridge.invoke("media:holes", abs)
  return info.type === "image" ? pictureDamage(url) : undefined
}

/** As the film loads it. What can't be reached now may be there for the next export. */
async function unreachable(url: string): Promise<string | undefined> {
  const picture = new Image()
  picture.crossOrigin = "anonymous"
  picture.src = url
  const away = () => "It can't be reached now, or is no picture."
  return within(
    ANSWER_WITHIN_MS,
    picture.decode().then(() => undefined, away),
    away,
  )
}

const ANSWER_WITHIN_MS = 20_000

/** Large pictures take a lot of memory while they are looked at. */
const inTurn = pLimit(4)

/** Every export and every check of a project asks for the same ones. */
const look = remember(({ url }: { url: string }) => inTurn(() => requireWhole(url)), {
  isVerdict: (error) => error instanceof DOMException,
})

const pictureDamage = (url: string) =>
  look({ url }).then(
    () => undefined,
    () => "The picture is damaged, or was copied only in part. Copy it again.",
  )

/** Fails for a picture that isn't whole. An image element would show what there is of it, without a word. */
export async function requireWhole(url: string): Promise<void> {
  const bytes = await (await fetch(url)).blob()
  if (!bytes.type.includes("svg")) {
    ;(await createImageBitmap(bytes)).close()
    return
  }
  const drawing = new Image()
  drawing.src = url
  await drawing.decode()
}
