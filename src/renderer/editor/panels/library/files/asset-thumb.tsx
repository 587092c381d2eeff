/*
 * Draws a small preview of a library file, or a word where there is nothing to draw. The kind
 * decides the way: an image loads from its own address, a video asks for a poster picture, and a
 * sound becomes bars made from its peaks. Until a poster or peaks are there, and for other kinds,
 * the label of the kind stands in.
 */
import { createMemo, createSignal, For, Match, Show, Switch } from "solid-js"
import type { Asset } from "../../../../../shared/media/library"
import { mediaUrl } from "../../../../host/media-url"
import type { EditorProject } from "../../../project/editor-project"
import { type ClipFile, peaksOf, pictureAt } from "../../../project/media/clip-files"
import type { Sight } from "../../../project/media/reading-order"
import styles from "./asset-thumb.module.css"
import { KIND_LABELS } from "./file-texts"
import { posterTime, thumbTier } from "./tile-size"

const BARS = 16

/** A small look at a file: a film's frame, the picture itself, or how loud a sound is from its start to its end. */
export function AssetThumb(props: { project: EditorProject; asset: Asset; height: number }) {
  const file = (): ClipFile => ({ src: props.asset.path, url: props.asset.id })
  // The tier goes by device pixels: a height of 40 at a ratio of 2 asks for 80. As a memo, it asks
  // for no other poster while a new height stays in the same tier.
  const tier = createMemo(() => thumbTier(props.height * devicePixelRatio))
  // An offline file matches no kind, so the Switch falls back to the word "Offline".
  const isA = (kind: Asset["kind"]) => !props.asset.offline && props.asset.kind === kind
  let thumb!: HTMLSpanElement
  // `thumb` is set only once the span is made, so `where` is a function that looks at it when
  // asked.
  const sight: Sight = { by: props, where: () => (thumb.isConnected ? "seen" : "gone") }
  const poster = () => pictureAt(props.project, file(), posterTime(props.asset.probed?.duration), tier(), sight)?.src
  const bars = () => {
    const peaks = peaksOf(props.project, file(), sight)
    return peaks && peaksToBars(peaks.bytes)
  }
  const kindWord = () => (props.asset.offline ? "Offline" : KIND_LABELS[props.asset.kind])

  return (
    <span ref={thumb} class={styles.thumb} style={{ height: `${props.height}px` }}>
      <Switch fallback={kindWord()}>
        <Match when={isA("image")}>
          <Thumb address={mediaUrl(props.asset.source, props.asset.id)} otherwise={kindWord()} />
        </Match>
        <Match when={isA("video") && poster()}>
          {(address) => <Thumb address={address()} otherwise={kindWord()} />}
        </Match>
        <Match when={isA("audio") && bars()}>
          {(levels) => (
            <span class={styles.bars}>
              <For each={levels()}>{(level) => <i style={{ height: `${Math.max(8, level * 100)}%` }} />}</For>
            </span>
          )}
        </Match>
      </Switch>
    </span>
  )
}

function Thumb(props: { address: string; otherwise: string }) {
  // Holding the address that failed, not a flag, lets a new address be tried without any reset.
  const [broken, setBroken] = createSignal<string>()
  return (
    <Show when={props.address !== broken()} fallback={props.otherwise}>
      <img src={props.address} alt="" draggable={false} decoding="async" onError={() => setBroken(props.address)} />
    </Show>
  )
}

/** How high each bar stands, from 0 to 1: the loudest moment of its part of the sound. */
function peaksToBars(peaks: Uint8Array): number[] {
  // Rounding down makes the parts meet without gap or overlap: 100 peaks are cut at 0, 6, 12, 18,
  // 25 and so on up to 100.
  const part = (bar: number) => Math.floor((bar * peaks.length) / BARS)
  // With fewer than 16 peaks some parts are empty, and the starting 0 keeps reduce from throwing
  // on them.
  const loudest = (bar: number) => peaks.subarray(part(bar), part(bar + 1)).reduce((a, b) => Math.max(a, b), 0)
  // A byte holds at most 255, so the loudest possible peak gives 1.
  return Array.from({ length: BARS }, (_, bar) => loudest(bar) / 255)
}
