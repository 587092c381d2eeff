/*
 * Measures the strip and a hidden ruler that holds every label, and lets fitTabs divide the tabs
 * between the row and the More menu. The ruler is needed because a tab that has moved into the
 * menu has no width in the row any more. A choice in either place goes through the same pick.
 */
import { createSignal, For, onCleanup, onMount, Show } from "solid-js"
import { panelsIn } from "../../commands/room"
import { fitTabs } from "../../layout/widths"
import { Tabs } from "../../ui/buttons/tabs"
import { MenuButton } from "../../ui/menu/menu-button"
import styles from "./side-tabs.module.css"

const MORE_W = 22

/** The tabs of the secondary side bar: those that fit whole, the others under More. */
export function SideTabs(props: { active: string; pick: (id: string) => void }) {
  const tabs = panelsIn("right").map(({ id, title }) => ({ id, label: title }))
  const [measured, setMeasured] = createSignal<{ room: number; widths: number[] }>()
  let strip!: HTMLDivElement
  let ruler!: HTMLDivElement

  onMount(() => {
    const observer = new ResizeObserver(() => {
      const { paddingLeft, paddingRight } = getComputedStyle(strip)
      // clientWidth includes the padding, which the tabs can't use: 300 with 8 on either side
      // leaves a room of 284.
      setMeasured({
        room: strip.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight),
        widths: [...ruler.children].map((tab) => tab.getBoundingClientRect().width),
      })
    })
    observer.observe(strip)
    // The ruler is watched as well, since labels can change their width, as when a font arrives,
    // while the strip keeps its own.
    observer.observe(ruler)
    onCleanup(() => observer.disconnect())
  })

  const fitted = () => {
    const active = tabs.findIndex(({ id }) => id === props.active)
    // Until the first measurement the tabs count as 0 wide in endless room, so none has to give
    // way.
    const { room = Infinity, widths = tabs.map(() => 0) } = measured() ?? {}
    return fitTabs(widths, room, 0, active, MORE_W)
  }
  // Filtering by index keeps the order of the panels: if fitTabs shows 0 and 2 of three tabs, the
  // second goes to the menu.
  const shown = () => tabs.filter((_, i) => fitted().shown.includes(i))
  const hidden = () => tabs.filter((_, i) => fitted().hidden.includes(i))

  return (
    <div ref={strip} class={styles.strip}>
      <div ref={ruler} class={styles.ruler} aria-hidden="true">
        <For each={tabs}>{({ label }) => <span>{label}</span>}</For>
      </div>
      <Tabs label="Panels" tabs={shown()} chosen={props.active} onChoose={props.pick} />
      <Show when={hidden().length > 0}>
        <MenuButton
          class={styles.more}
          icon="more"
          iconSize={14}
          title="More Views"
          items={() => hidden().map(({ id, label }) => ({ label, run: () => props.pick(id) }))}
        />
      </Show>
    </div>
  )
}
