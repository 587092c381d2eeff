import { createSignal, For, onCleanup, onMount, Show } from "solid-js"
import { run } from "../../commands/command"
import { keysOf } from "../../commands/keys/bindings"
import type { Tool } from "../../lanes/tools"
import type { Tools } from "../../project/selection/tools"
import { oneStop } from "../../ui/buttons/one-stop"
import { Icon } from "../../ui/icon"
import { Popup } from "../../ui/menu/popup"
import { CLICK_PX, track } from "../../ui/pointer-drag"
import { travel } from "../gestures/pointer"
import type { Timeline } from "../timeline"
import { TOOL_GAP, TOOL_SIZE, TOOLS_W } from "../view/sizes"
import styles from "./tool-strip.module.css"
import { groupTool, TOOL_GROUPS, toolColumns, toolDef } from "./tools"

/** So long a press is held until the other tools of its group come up, unless it is drawn. */
const LONG_PRESS_MS = 350

/** The tools, in groups. */
export function ToolStrip(props: { timeline: Timeline }) {
  const { timeline } = props
  const [height, setHeight] = createSignal(0)
  let strip!: HTMLDivElement
  onMount(() => {
    const observer = new ResizeObserver(() => setHeight(strip.clientHeight))
    observer.observe(strip)
    oneStop(strip)
    onCleanup(() => observer.disconnect())
  })
  const width = () => {
    const columns = timeline.layout.minimized() ? 1 : toolColumns(height())
    return TOOLS_W + (columns - 1) * (TOOL_SIZE + TOOL_GAP)
  }
  return (
    <div ref={strip} class={styles.strip} role="toolbar" aria-label="Tools" style={{ width: `${width()}px` }}>
      {/* They would keep a closed timeline as high as they are. */}
      <Show when={!timeline.layout.minimized()}>
        <For each={TOOL_GROUPS}>{(group) => <GroupButton tools={timeline.project.tools} group={group} />}</For>
      </Show>
    </div>
  )
}

function GroupButton(props: { tools: Tools; group: readonly Tool[] }) {
  const { group } = props
  const current = () => props.tools.tool() as Tool
  const shown = () => toolDef(groupTool(group, current()))
  const [isOpen, setIsOpen] = createSignal(false)
  let button!: HTMLButtonElement
  const isMany = group.length > 1

  function press(event: PointerEvent): void {
    if (event.button !== 0) return
    let opened = false
    const open = () => {
      clearTimeout(waiting)
      if (!isMany || opened) return
      opened = true
      setIsOpen(true)
    }
    const waiting = setTimeout(open, LONG_PRESS_MS)
    track(
      (drawn) => travel(event, drawn) >= CLICK_PX && open(),
      ({ clientX, clientY }) => {
        clearTimeout(waiting)
        const under = document.elementFromPoint(clientX, clientY)
        if (opened) under?.closest<HTMLElement>('[role^="menuitem"]')?.click()
        else if (under && button.contains(under)) run(shown().command)
      },
    )
  }

  return (
    <>
      <button
        ref={button}
        type="button"
        class={styles.tool}
        data-many={isMany ? "" : undefined}
        aria-label={shown().title}
        aria-pressed={group.includes(current())}
        aria-haspopup={isMany ? "menu" : undefined}
        aria-expanded={isMany ? isOpen() : undefined}
        data-tip={shown().title}
        data-keys={keysOf(shown().command)}
        on:pointerdown={press}
        on:contextmenu={(event) => {
          event.preventDefault()
          event.stopPropagation()
          if (isMany) setIsOpen(true)
        }}
        on:keydown={(event) => {
          if (event.key !== "Enter" && event.key !== " ") return
          event.preventDefault()
          event.stopPropagation()
          run(shown().command)
        }}
      >
        <Icon name={shown().icon} size={17} fill={shown().icon === "cursor"} />
      </button>
      <Show when={isOpen()}>
        <Popup
          items={group.map((id) => {
            const { title, command } = toolDef(id)
            return { label: title, hint: keysOf(command), checked: id === current(), run: () => run(command) }
          })}
          label="Tools"
          x={button.getBoundingClientRect().right + TOOL_GAP}
          y={button.getBoundingClientRect().top}
          owner={button}
          onClose={() => setIsOpen(false)}
        />
      </Show>
    </>
  )
}
