import { mkdirSync, statSync, writeFileSync } from "node:fs"
import { readFile, rm, stat } from "node:fs/promises"
import { basename, extname, join } from "node:path"
import type { ChatEvent } from "../../shared/chat/event"
import type { ToolImage } from "../../shared/chat/transcript"
import { invalidInput } from "../../shared/failure"
import { sha256 } from "../files/content/sums"
import { ifMissing } from "../files/if-missing"
import type { ChatFiles } from "./chat-files"

const EXTENSIONS: Record<string, string> = {
  "image/png": "png",
  "image/jpeg": "jpg",
  "image/webp": "webp",
  "image/gif": "gif",
}
const MEDIA_TYPES: Record<string, string> = {
  ...Object.fromEntries(Object.entries(EXTENSIONS).map(([type, extension]) => [`.${extension}`, type])),
  ".jpeg": "image/jpeg",
}

const PASTE_MAX = 10 * 2 ** 20
/** Agents take no larger pictures. */
const FOR_AGENT_MAX = 3_750_000
/** In characters of base64: what is longer would weigh on every window and every reading of the chat. */
const INLINE_MAX = 48 * 1024

/** The names of pictures that tools showed. */
const SHOWN = /\btool-[0-9a-f]{32}\.\w+/g

/** The pictures of chats. Equal ones share a file. */
export class Attachments {
  constructor(readonly dir: string) {}

  /** Saves what the person pasted, to be sent along by its path. */
  paste(data: Uint8Array, mediaType: string): { path: string; name: string; size: number } {
    const extension = EXTENSIONS[mediaType]
    if (!extension || !(data instanceof Uint8Array)) throw invalidInput("Paste a PNG, JPEG, WebP, or GIF image.")
    if (data.byteLength > PASTE_MAX) throw invalidInput("Pasted images must be 10 MB or smaller.")
    const path = this.#save("pasted", extension, data)
    return { path, name: basename(path), size: data.byteLength }
  }

  /** Moves a picture into a file; one that can't be written stays as it is. */
  asFile(image: ToolImage): ToolImage {
    try {
      const bytes = Buffer.from(image.data, "base64")
      const path = this.#save("tool", EXTENSIONS[image.mediaType] ?? "png", bytes)
      return { mediaType: image.mediaType, data: "", path }
    } catch {
      return image
    }
  }

  withoutBigPictures(event: ChatEvent): ChatEvent {
    if (event.type !== "item.started" && event.type !== "item.completed") return event
    const { item } = event
    const isBig = ({ data }: ToolImage) => data.length > INLINE_MAX
    if (item.kind !== "tool" || !item.images?.some(isBig)) return event
    const images = item.images.map((image) => (isBig(image) ? this.asFile(image) : image))
    return { ...event, item: { ...item, images } }
  }

  /** The attached pictures that an agent can be shown, and the files that it reads by their paths. */
  async forAgent(paths: readonly string[] = []): Promise<{ images: ToolImage[]; files: string[] }> {
    const images: ToolImage[] = []
    const files: string[] = []
    for (const path of paths) {
      const found = await stat(path).catch(ifMissing(undefined))
      // The agent finds out what has gone, and says so.
      if (!found) files.push(path)
      if (!found?.isFile()) continue
      const mediaType = MEDIA_TYPES[extname(path).toLowerCase()]
      if (mediaType && found.size <= FOR_AGENT_MAX) images.push({ mediaType, data: await readFile(path, "base64") })
      else files.push(path)
    }
    return { images, files }
  }

  /** Removes what tools showed in a chat that is gone and in no other. What a person pasted may be in a film by now. */
  async removeShown(events: string, others: Pick<ChatFiles, "ids" | "readEvents">): Promise<void> {
    const shown = new Set(events.match(SHOWN))
    if (shown.size === 0) return
    for (const id of await others.ids()) {
      for (const name of (await others.readEvents(id)).match(SHOWN) ?? []) shown.delete(name)
    }
    await Promise.all(Array.from(shown, (name) => rm(join(this.dir, name), { force: true })))
  }

  #save(prefix: string, extension: string, bytes: Uint8Array): string {
    const hash = sha256(bytes).slice(0, 32)
    const path = join(this.dir, `${prefix}-${hash}.${extension}`)
    mkdirSync(this.dir, { recursive: true })
    if (statSync(path, { throwIfNoEntry: false })?.size !== bytes.length) writeFileSync(path, bytes, { mode: 0o600 })
    return path
  }
}
