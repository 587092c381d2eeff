/** The menu bar. */
export const MENUS = ["File", "Edit", "Clip", "Tools", "Playback", "Markers", "View", "Help"] as const

/**
 * Derived from the list, so a name added there is at once a valid menu for commands.
 */
export type MenuName = (typeof MENUS)[number]

/**
 * `as const` keeps the literal names for `SubmenuName`, while `satisfies` rejects a menu that
 * isn't in `MENUS`. `group` ranks a submenu among the menu's own rows.
 */
export const SUBMENUS = [
  { menu: "Clip", name: "Trim", group: 6 },
  { menu: "Clip", name: "Track", group: 6 },
  { menu: "Clip", name: "Keyframes", group: 6 },
  { menu: "Clip", name: "Effects", group: 6 },
  { menu: "View", name: "Panels", group: 0 },
  { menu: "View", name: "Layouts", group: 0 },
  { menu: "View", name: "Timeline", group: 4 },
  { menu: "View", name: "Project Panel", group: 4 },
] as const satisfies readonly { menu: MenuName; name: string; group: number }[]

export type SubmenuName = (typeof SUBMENUS)[number]["name"]
