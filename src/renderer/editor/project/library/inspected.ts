import { type Accessor, createEffect, createMemo, createSignal, on } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import type { Asset } from "../../../../shared/media/library"
import type { ProbeResult } from "../../../../shared/media/probe"
import { srcFileName } from "../../../../shared/media/src-name"
import { type MediaFacts, mediaFacts } from "../../elements/media-facts"
import { displayName } from "../../elements/names"
import type { EditorProject } from "../editor-project"

/** What a person looks at: the file or the clip that was picked last. */
export interface Inspected {
  name: string
  /** It is a clip. */
  node?: SceneNode
  /** The file that it is, or that the clip plays. */
  asset?: Asset
  src?: string
}

export interface Inspection {
  item: Accessor<Inspected | undefined>
  /** What the file itself says; nothing while it is being read. */
  probe: Accessor<ProbeResult | undefined>
  facts: Accessor<MediaFacts>
}

export function createInspection(project: EditorProject): Inspection {
  const { id, main, libraries, selection, picture, workplace } = project

  function file(): Inspected | undefined {
    const asset = libraries.shown().asset(libraries.shown().sel().at(-1) ?? "")
    return asset && { name: srcFileName(asset.path), asset, src: asset.path }
  }

  function clip(): Inspected | undefined {
    const node = selection.nodes().at(-1)
    if (!node) return undefined
    picture.follow(node)
    const src = typeof node.props.src === "string" ? node.props.src : undefined
    return { name: displayName(node), node, src, asset: src === undefined ? undefined : libraries.knownAsset(src) }
  }

  const item = createMemo(() => (workplace.subject() === "files" ? (file() ?? clip()) : (clip() ?? file())))

  const [read, setRead] = createSignal<{ key: string; probe: ProbeResult }>()
  // A replaced file has another id.
  const key = createMemo(() => {
    const { src, asset } = item() ?? {}
    return src === undefined ? undefined : `${src} ${asset?.id}`
  })
  createEffect(
    on(key, async (key) => {
      const src = item()?.src
      if (key === undefined || src === undefined) return
      const probe = await main.invoke("media:probe", id, src).catch(() => undefined)
      if (probe) setRead({ key, probe })
    }),
  )
  const probe = () => (read() && read()!.key === key() ? read()!.probe : undefined)
  const isStill = () => item()?.asset?.kind === "image" || item()?.node?.tag === "image"

  return { item, probe, facts: createMemo(() => mediaFacts(probe(), isStill())) }
}
