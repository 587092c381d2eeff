import { expect, test, vi } from "vitest"

// What draws needs a real page, and no project is opened here.
vi.mock("../project/open-project", () => ({}))
// Answers any request with an empty list of projects, and `on` gives back a function to
// unsubscribe that does nothing.
vi.stubGlobal("pelmor", { invoke: async () => ({ projects: [] }), on: () => () => {} })

const { ROOMS } = await import("./rooms")
const { allCommands, isEnabled, run } = await import("../commands/command")
const { offerRooms } = await import("../commands/room")
const { MENUS } = await import("../commands/menu-names")
const { menuEntries } = await import("../commands/menus")
const { allBindings, keysOf } = await import("../commands/keys/bindings")
const { isModifier, keysMatch } = await import("../commands/keys/match")
const { shortcutSections } = await import("../commands/shortcuts/sections")
offerRooms(ROOMS)
const COMMANDS = allCommands()

/** Panels and pages offer these: as rows of Effects, switches of Color, the bin of Project, and buttons of Export. */
const IN_PANELS = /^(effects\.add|color\.section|assets\.remove|export\.(start|cancel))\b/

test("every command is reached by a menu, a key or a panel, and none fails without a project", () => {
  const lost = COMMANDS.filter(({ id, menu }) => !menu && !keysOf(id) && !IN_PANELS.test(id)).map(({ id }) => id)
  expect(lost).toEqual([])
  // Just the commands that are disabled now are run, which must do nothing worse than nothing;
  // enabled ones would really act.
  for (const command of COMMANDS) if (!isEnabled(command)) expect(() => run(command.id)).not.toThrow()
})

test("no two rows of the menus show the same key, and every key is listed once under its command", () => {
  const shown = COMMANDS.flatMap(({ id, menu }) => (menu ? (keysOf(id) ?? []) : []))
  // Keeps an entry when an equal one stands before it, so a key shown twice is reported by its
  // second row.
  expect(shown.filter((keys, i) => shown.indexOf(keys) !== i)).toEqual([])
  const rows = shortcutSections(false).flatMap(({ title, rows }) => rows.map((row) => `${title}: ${row.title}`))
  expect(rows.filter((row, i) => rows.indexOf(row) !== i)).toEqual([])
})

test("a press means one thing, in whatever order the rooms stand", () => {
  // Bindings with a condition or valid everywhere are left out, as they may share a press with
  // others.
  const always = allBindings().filter(({ when, isEverywhere }) => !when && !isEverywhere)
  const presses = always.flatMap(({ keys }) => {
    const key = keys.find((word) => !isModifier(word))!
    const code = /^[a-z]$/.test(key) ? `Key${key.toUpperCase()}` : ""
    // The bits of the number are the modifiers: 5 is 1 + 4, so Shift and Ctrl. That tries each key
    // with all eight combinations.
    return [0, 1, 2, 3, 4, 5, 6, 7].map((held) => {
      return { key, code, shiftKey: (held & 1) > 0, altKey: (held & 2) > 0, ctrlKey: (held & 4) > 0, metaKey: false }
    })
  })
  const unclear = presses.filter((press) => {
    const [first, second] = always.filter(({ keys }) => keysMatch(keys, press))
    // Two matches are unclear when they have equally many keys. If one has more, it is the closer
    // match and the press still has one meaning.
    return first && second && first.keys.length === second.keys.length
  })
  expect(unclear).toEqual([])
})

test("menus fit below the title bar of a small screen, say nothing twice and end with a row", () => {
  const lists = MENUS.flatMap((menu) => {
    const entries = menuEntries(menu)
    // Adds the entries of each submenu as a list of its own, so the same rules apply to it.
    return [entries, ...entries.flatMap((entry) => (entry.separator || !entry.items ? [] : [entry.items]))]
  })
  for (const entries of lists) {
    const rows = entries.filter((entry) => !entry.separator)
    const labels = rows.map(({ label }) => label)
    expect(labels.filter((label, i) => labels.indexOf(label) !== i)).toEqual([])
    // A separator at either end would be a line with nothing to divide.
    expect([entries[0]?.separator, entries.at(-1)?.separator]).toEqual([undefined, undefined])
    // Counts 24 for a row, 9 for a separator and 8 on top, against a limit of 659. Twenty rows
    // with four separators make 480 + 36 + 8 = 524 and fit; 27 rows with two make 674 and do not.
    expect(rows.length * 24 + (entries.length - rows.length) * 9 + 8).toBeLessThan(720 - 35 - 26)
  }
})
