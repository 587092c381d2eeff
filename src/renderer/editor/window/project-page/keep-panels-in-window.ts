import { createEffect, on } from "solid-js"
import { chatOpen, cover, rightOpen, setSidesAway, sidebarOpen, sidesAway } from "../../layout/shell"
import { crowdedOut, roomFor, type Side, type Sides } from "../../layout/widths"
import { notify } from "../../ui/toast"
import { windowWidth } from "../../ui/window-size"

const NAMES: Sides<string> = {
  sidebar: "the primary side bar",
  right: "the secondary side bar",
  chat: "the Agent chat (Agent in the title bar shows it again)",
}
const SIDES = Object.keys(NAMES) as Side[]

const open = (): Sides<boolean> => ({ sidebar: sidebarOpen(), right: rightOpen(), chat: chatOpen() })

/** Like the side bars themselves it outlasts the project that is open. */
let seen: Sides<boolean> | undefined

/** In a narrow window side bars give way to Program and to the one that was just asked for; they come back with room. */
export function keepPanelsInWindow(): void {
  createEffect(
    on([windowWidth, sidebarOpen, rightOpen, chatOpen, cover], ([width]) => {
      const now = open()
      const asked = SIDES.find((side) => seen && now[side] && !seen[side])
      seen = now
      if (cover()) return
      const crowded = crowdedOut(width, now, asked)
      const back = crowded.length > 0 ? [] : roomFor(width, now, sidesAway())
      if (crowded.length === 0 && back.length === 0) return
      setSidesAway((away) => new Set([...away, ...crowded].filter((side) => !back.includes(side))))
      seen = open()
      if (crowded.length === 0) return
      notify(`The window is too narrow for every panel, so ${crowded.map((side) => NAMES[side]).join(" and ")} closed.`)
    }),
  )
}
