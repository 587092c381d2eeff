// Files that are there and yet don't show or sound as they should.

import pLimit from "p-limit"
import type { ResolvedInfo } from "../../../shared/media/resolved-media"
import { bridge } from "../bridge"
import type { SourceFile } from "./sources"

/** What plays or shows a file as it is. Captions, masks and animations read theirs, and say by themselves what is wrong. */
const SHOWS = new Set(["video", "audio", "image", "videoPaint", "imagePaint", "img"])

const READABLE: ReadonlySet<ResolvedInfo["type"]> = new Set(["video", "audio", "image", "sequence", "remote"])

/** What is wrong with the file of an element with that tag, as a sentence; nothing for a whole one. */
export async function damageOf(tag: string, { abs, url, info }: SourceFile): Promise<string | undefined> {
  if (!SHOWS.has(tag)) return undefined
  if (info.damage) return info.damage.reason
  if (!READABLE.has(info.type)) return "It is no picture, film or sound."
  if (info.type === "video" || info.type === "audio") return bridge.invoke("media:holes", abs)
  return info.type === "image" ? pictureDamage(url) : undefined
}

/** By address: every export and every check of a project asks for the same ones. */
const known = new Map<string, Promise<string | undefined>>()

/** Large pictures take a lot of memory while they are looked at. */
const inTurn = pLimit(4)

function pictureDamage(url: string): Promise<string | undefined> {
  const damage =
    known.get(url) ??
    inTurn(() =>
      requireWhole(url).then(
        () => undefined,
        () => "The picture is damaged, or was copied only in part. Copy it again.",
      ),
    )
  known.set(url, damage)
  return damage
}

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
