import { createSignal, Show } from "solid-js"
import { mediaUrl } from "../../../host/media-url"
import { Icon } from "../../ui/icon"
import type { Attachment } from "../session/draft"

/** An attached file: a small picture of it where it is one that the app may read, else its icon. */
export function Thumb(props: { file: Attachment }) {
  const [isBroken, setBroken] = createSignal(false)
  return (
    <Show when={props.file.image && !isBroken()} fallback={<Icon name="file" size={14} />}>
      <img src={mediaUrl(props.file.path)} alt="" loading="lazy" draggable={false} onError={() => setBroken(true)} />
    </Show>
  )
}
