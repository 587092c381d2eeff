import { type Accessor, batch, createMemo, createSignal } from "solid-js"
import type { Size } from "../../../../runtime/draw/box"
import { frameSize } from "../../../../runtime/scene/frame-size"
import { footageFps } from "../../../../runtime/timing/frame-rate"
import { exactRate } from "../../../../shared/frame-rate"
import { STILL_SECONDS } from "../../../../shared/media/assets"
import type { ResolvedInfo } from "../../../../shared/media/resolved-media"
import { snapToFrame } from "../../../../shared/time"
import type { SourceFile } from "../../../host/media/sources"
import { mediaUrl } from "../../../host/media-url"
import type { EditorProject } from "../../project/editor-project"
import { notify } from "../../ui/toast"
import type { SourceItem } from "./source-item"

/** What the Source monitor shows, and what is known of it. */
export interface ShownItem {
  item: Accessor<SourceItem | null>
  /** The file on show, once it is found. */
  file: Accessor<SourceFile | undefined>
  /** Looks for it again: it may have been replaced or moved. */
  findFile(): Promise<void>
  /** Resolves once it is known how long the item is, or that it can't be found. */
  found(): Promise<void>
  /** Seconds; 0 until known. */
  duration: Accessor<number>
  /**
   * Frames a second that it is counted in: those of the scene on the timeline, or its own where that has no footage yet
   * and will follow this.
   */
  fps: Accessor<number>
  /** The time of the nearest frame. */
  snap(time: number): number
  /** Of its picture, in pixels; none while unknown, and for sounds. */
  size: Accessor<Size>
  /** A file's sound goes into the film with it. One that isn't known yet may have some. */
  hasAudio(): boolean
  /** Says that it can't be shown. */
  fail(reason?: string): void
}

const NO_SIZE: Size = { width: 0, height: 0 }

export function createShownItem({ picture, main, id, libraries }: EditorProject) {
  const [item, setItem] = createSignal<SourceItem | null>(null)
  const [file, setFile] = createSignal<SourceFile>()
  let finding = Promise.resolve()

  const scene = createMemo(() => {
    const shown = item()
    if (shown?.kind !== "scene") return undefined
    picture.shape()
    return picture.node(shown.scene)
  })

  async function find(isOpening: boolean): Promise<void> {
    const asked = item()
    if (!asked || asked.kind === "scene") return
    const isCurrent = () => item()?.key === asked.key
    const media = await main.invoke("media:resolve", id, asked.path).catch(() => undefined)
    if (!isCurrent()) return
    const url = media && !media.offline && mediaUrl(media.abs, media.stamp)
    if (url && url !== file()?.url) setFile({ ...media, url })
    // Of one that goes offline later, the library tells.
    if (!url && isOpening) fail()
  }

  function findFile(isOpening = false): Promise<void> {
    finding = find(isOpening)
    return finding
  }

  /** What its library knows counts until the file is found: whoever opens a clip by keys marks it at once. */
  const facts = createMemo((): Partial<ResolvedInfo> => {
    const shown = item()
    if (!shown || shown.kind === "scene") return {}
    const found = file()
    if (found) return found.info
    const { probed } = libraries.knownAsset(shown.path) ?? {}
    return probed ? { ...probed, hasAudio: probed.hasAudio === true } : {}
  })

  const fps = createMemo(() => {
    picture.timing()
    const scene = picture.scene()
    const { fps, nominalFps } = facts()
    const own = item()?.kind === "video" ? footageFps(fps, nominalFps) : undefined
    return own && scene && picture.sceneRateOf(scene).from === "default" ? exactRate(own).value : picture.fps()
  })

  function fail(reason?: string): void {
    const why = reason ? `: ${reason}` : ". The file may be missing or in a format this build cannot play."
    notify(`The Source monitor cannot open ${item()?.name}${why}`, "error")
  }

  return {
    item,
    file,
    findFile: () => findFile(),
    found: () => finding,
    fps,
    snap: (at: number) => snapToFrame(at, fps()),
    fail,
    duration: createMemo(() => {
      const kind = item()?.kind
      if (kind === "image") return STILL_SECONDS
      if (kind !== "scene") return facts().duration ?? 0
      picture.timing()
      const shown = scene()
      return (shown && picture.spans()?.sceneDuration.get(shown)) ?? 0
    }),
    size: createMemo(
      () => {
        const shown = scene()
        if (shown) {
          picture.follow(shown)
          return frameSize(shown)
        }
        const { width = 0, height = 0 } = facts()
        return item()?.kind === "audio" ? NO_SIZE : { width, height }
      },
      NO_SIZE,
      { equals: (a, b) => a.width === b.width && a.height === b.height },
    ),
    hasAudio: () => item()?.kind !== "image" && facts().hasAudio !== false,
    /** Takes another item in its place. */
    take(next: SourceItem | null): void {
      batch(() => {
        setFile(undefined)
        setItem(next)
      })
      void findFile(true)
    },
  }
}
