import { commandOf } from "../../../commands/command"
import { commandEntry } from "../../../commands/menus"
import type { Section } from "../../../elements/params/sections"
import { INTERPOLATIONS } from "../../../lanes/keyframes/curves"
import { openContextMenu } from "../../../ui/menu/context-menu"
import type { MenuEntry } from "../../../ui/menu/entries"

const entry = (id: string, label: string) => Object.assign(commandEntry(commandOf(id)!), { label })

const SEPARATOR: MenuEntry = { separator: true }

/** What the selected keyframes can do. */
export function openKeyMenu(event: MouseEvent): void {
  const kinds = INTERPOLATIONS.map(({ id, title }) => entry(`effects.interpolation.${id}`, title))
  openContextMenu(event, [
    entry("effects.clearKey", "Clear"),
    SEPARATOR,
    ...kinds.slice(0, 3),
    SEPARATOR,
    ...kinds.slice(3),
  ])
}

/** What can be done to an effect. There is nothing to do to what belongs to the clip. */
export function openSectionMenu(event: MouseEvent, { isFixed }: Section): void {
  event.preventDefault()
  if (isFixed) return
  openContextMenu(event, [
    entry("effects.reset", "Reset Effect"),
    entry("effects.toggle", "Toggle Effect"),
    SEPARATOR,
    entry("effects.clear", "Clear"),
  ])
}
