/*
 * Draws the heading of a section, with buttons to fold it, to switch an effect on or off and to
 * reset it. A press anywhere on it first picks the section, so that the toggle and reset commands
 * and the context menu find the right one. Fixed sections show a plain fx mark, as they cannot be
 * toggled.
 */
import { Show } from "solid-js"
import { rowKey, type Section } from "../../../elements/params/sections"
import { isOn } from "../../../lanes/keyframes/param-edits"
import { Icon } from "../../../ui/icon"
import type { EffectControls } from "../effect-controls"
import { openSectionMenu } from "../lane/key-menu"
import { activeRow, pickRow, toggleCollapsed } from "../panel-state"
import { RowButton } from "./row-button"
import styles from "./rows.module.css"

export function SectionHead(props: { panel: EffectControls; section: Section; isOpen: boolean }) {
  const title = () => props.section.title
  // The section is current while the active row's key begins with its id and a bar. The bar
  // matters: without it, an id of "a" would also match a key that begins with "ab|".
  return (
    <div
      class={`${styles.row} ${styles.head}`}
      data-current={activeRow()?.startsWith(`${props.section.id}|`) ? "" : undefined}
      on:pointerdown={() => {
        const { section, panel } = props
        // The first parameter stands for the whole section, which must therefore have at least
        // one. For an effect, pickRow also selects its node.
        pickRow(panel.project.selection, panel.shown()!.clip, section, rowKey(section, section.params[0]!))
      }}
      on:contextmenu={(event) => openSectionMenu(event, props.section)}
    >
      <div class={styles.list}>
        <RowButton
          label={`Twirl ${title()}`}
          tip={props.isOpen ? "Collapse" : "Expand"}
          expanded={props.isOpen}
          onClick={() => toggleCollapsed(props.panel.shown()!.clip, props.section.id)}
        >
          <Icon name={props.isOpen ? "chevronDown" : "chevronRight"} size={14} />
        </RowButton>
        <Show when={!props.section.isFixed} fallback={<span class={styles.fx}>fx</span>}>
          <RowButton
            class={styles.fx}
            label={`Toggle ${title()}`}
            tip="Toggle effect"
            command="effects.toggle"
            pressed={isOn(props.section)}
          >
            fx
          </RowButton>
        </Show>
        <span class={styles.name}>{title()}</span>
        <RowButton label={`Reset ${title()}`} tip="Reset Effect" command="effects.reset">
          <Icon name="undo" size={12} />
        </RowButton>
      </div>
    </div>
  )
}
