import { createMemo, For, Show } from "solid-js"
import { rowKey, type Section } from "../../../elements/params/sections"
import type { EffectControls } from "../effect-controls"
import { isCollapsed } from "../panel-state"
import { ParamRow } from "./param-row"
import styles from "./rows.module.css"
import { SectionHead } from "./section-head"

/** The sections of a clip's picture, or of its sound. */
export function SideRows(props: { panel: EffectControls; side: Section["side"]; title: string }) {
  const { panel } = props
  /** By their ids, so that a field that is typed into stays when the clip is built anew. */
  const sections = createMemo(() => {
    const own = panel.shown()?.sections.filter(({ side }) => side === props.side) ?? []
    return new Map(own.map((section) => [section.id, section]))
  })
  return (
    <Show when={sections().size > 0}>
      <h3 class={styles.side}>{props.title}</h3>
      <For each={[...sections().keys()]}>
        {(id) => {
          const section = () => sections().get(id)!
          const isOpen = () => !isCollapsed(panel.shown()!.clip, id)
          return (
            <>
              <SectionHead panel={panel} section={section()} isOpen={isOpen()} />
              <Show when={isOpen()}>
                <For each={section().params.map((def) => rowKey(section(), def))}>
                  {(key) => <ParamRow panel={panel} row={panel.shown()!.rows.get(key)!} />}
                </For>
              </Show>
            </>
          )
        }}
      </For>
    </Show>
  )
}
