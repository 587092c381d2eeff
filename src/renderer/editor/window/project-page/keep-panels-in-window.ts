import { batch, createEffect, on } from "solid-js"
import { chatOpen, cover, rightOpen, setChatAway, setRightOpen, setSidebarOpen, sidebarOpen } from "../../layout/shell"
import { crowdedOut, roomFor, type Side, type Sides } from "../../layout/widths"
import { notify } from "../../ui/toast"
import { windowWidth } from "../../ui/window-size"

const NAMES: Sides<string> = {
  sidebar: "the primary side bar",
  right: "the secondary side bar",
  chat: "the Agent chat (Agent in the title bar shows it again)",
}
const OPEN: Sides<{ read: () => boolean; set: (isOpen: boolean) => void }> = {
  sidebar: { read: sidebarOpen, set: setSidebarOpen },
  right: { read: rightOpen, set: setRightOpen },
  chat: { read: chatOpen, set: (isOpen) => setChatAway(!isOpen) },
}
const SIDES = Object.keys(OPEN) as Side[]

const open = (): Sides<boolean> => ({ sidebar: sidebarOpen(), right: rightOpen(), chat: chatOpen() })

/** Those that gave way. Like the side bars themselves they outlast the project that is open. */
const closed = new Set<Side>()
let seen: Sides<boolean> | undefined

/** In a narrow window side bars give way to Program and to the one that was just asked for; they come back with room. */
export function keepPanelsInWindow(): void {
  function set(sides: readonly Side[], isOpen: boolean): void {
    batch(() => {
      for (const side of sides) OPEN[side].set(isOpen)
    })
    seen = open()
  }

  createEffect(
    on([windowWidth, sidebarOpen, rightOpen, chatOpen, cover], ([width]) => {
      const now = open()
      const changed = SIDES.filter((side) => seen && now[side] !== seen[side])
      seen = now
      // What the person opened or closed stays so.
      for (const side of changed) closed.delete(side)
      if (cover()) return
      const crowded = crowdedOut(
        width,
        now,
        changed.find((side) => now[side]),
      )
      if (crowded.length > 0) {
        for (const side of crowded) closed.add(side)
        set(crowded, false)
        notify(
          `The window is too narrow for every panel, so ${crowded.map((side) => NAMES[side]).join(" and ")} closed.`,
        )
        return
      }
      const back = roomFor(width, now, closed)
      for (const side of back) closed.delete(side)
      if (back.length > 0) set(back, true)
    }),
  )
}
