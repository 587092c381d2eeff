/*
 * Checks the sums that fit panels and tabs into a window, the reading back of layouts, and the
 * signals that show and hide panels. The fitting tests pass plain numbers to pure functions. The
 * others work on module-level signals, so state carries over from step to step and the order
 * within a test counts. The memory test loads copies of the modules for itself; the last test uses
 * those imported here.
 */
import { expect, test, vi } from "vitest"
import { defaultLayout, LAYOUTS, layoutDef, readLayout } from "./layouts"
import { offerPanels } from "./panels"
import { cover, isPanelShown, setCover, togglePanel } from "./shell"
import { crowdedOut, fitTabs, fitWidths, PROGRAM_MIN, programRoom, roomFor, SASH } from "./widths"

const all = () => true
/**
 * Ids repeat, since several layouts want the same panel. That does no harm, as isOffered only asks
 * whether some entry matches.
 */
const PANELS = LAYOUTS.flatMap(({ left, right }) => [
  ...left.map((id) => ({ dock: "left" as const, id })),
  ...right.map((id) => ({ dock: "right" as const, id })),
]).map((panel) => ({ ...panel, title: panel.id, icon: "info" as const, command: panel.id }))
// showPanel ignores a panel that isn't offered, so togglePanel in the last test depends on this.
offerPanels(PANELS)

test("every layout leaves Program its room in every window", () => {
  for (const def of LAYOUTS) {
    const { leftOpen, rightOpen, sidebarWidth, rightWidth } = defaultLayout(def, all)
    for (const window of [960, 1280, 1440, 1920]) {
      const widths = fitWidths(window, {
        sidebar: leftOpen ? sidebarWidth : 0,
        right: rightOpen ? rightWidth : 0,
        chat: 0,
      })
      // 48 is the activity bar and 8 the gaps of two side bars. Editing at 960 wants 240 and 360,
      // lacks 64 of the 160 it can spare, and gets 216 and 320, which leaves exactly 368.
      expect(window - 48 - 8 - widths.sidebar - widths.right, `${def.id} at ${window}`).toBeGreaterThanOrEqual(
        PROGRAM_MIN,
      )
      if (leftOpen) expect(widths.sidebar).toBeGreaterThanOrEqual(SASH.sidebar.min)
      if (rightOpen) expect(widths.right).toBeGreaterThanOrEqual(SASH.right.min)
    }
  }
})

test("side bars give up room by the same share, and Source takes its own from Program alone", () => {
  expect(fitWidths(1920, { sidebar: 240, right: 520, chat: 0 })).toEqual({
    ...{ sidebar: 240, right: 520, chat: 0, source: 0 },
  })
  // Program asks for 461, so 257 is lacking out of 580 to spare. The bars come to 302 and 460;
  // rounding down is why their shares are only close.
  const { sidebar, right } = fitWidths(1280, { sidebar: 400, right: 620, chat: 0 })
  expect((400 - sidebar) / (400 - SASH.sidebar.min)).toBeCloseTo((620 - right) / (620 - SASH.right.min), 1)
  expect(1280 - 48 - 8 - sidebar - right).toBeGreaterThanOrEqual(programRoom(1280))
  expect(fitWidths(1280, { sidebar: 400, right: 620, chat: 0 }, 420)).toMatchObject({ sidebar, right })
  expect(fitWidths(1920, { sidebar: 0, right: 0, chat: 0 }, 420).source).toBe(420)
})

test("in a narrow window side bars close in turn, never the one just asked for, and come back with room", () => {
  const all = { sidebar: true, right: true, chat: true }
  // All three need 48 + 368 + 184 + 264 + 304 = 1168. Without chat it is 864, so 863 costs the
  // sidebar too.
  expect([1168, 1167, 863].map((window) => crowdedOut(window, all))).toEqual([[], ["chat"], ["chat", "sidebar"]])
  expect(crowdedOut(1024, all, "chat")).toEqual(["sidebar"])
  const closed = new Set(["sidebar", "chat"] as const)
  const open = { sidebar: false, right: true, chat: false }
  expect([800, 1024, 1440].map((window) => roomFor(window, open, closed))).toEqual([
    [],
    ["sidebar"],
    ["sidebar", "chat"],
  ])
})

// Five tabs and four gaps of 8 take 281. One pixel less brings in More, which needs 22 and a gap;
// with tab 4 chosen, tab 3 gives way and the rest take exactly 280.
test.each([
  [281, 0, [0, 1, 2, 3, 4], []],
  [280, 0, [0, 1, 2, 3], [4]],
  [280, 4, [0, 1, 2, 4], [3]],
  [10, 2, [2], [0, 1, 3, 4]],
])("in %i px with tab %i chosen, tabs show whole or under More", (room, active, shown, hidden) => {
  expect(fitTabs([56, 81, 37, 23, 52], room, 8, active, 22)).toEqual({ shown, hidden })
})

test("a remembered layout never hides the editor", () => {
  const def = layoutDef("assembly")
  const damaged = { left: "gone", sidebarWidth: 9999, rightWidth: -4, bottom: "x", meters: "yes", source: 1 }
  expect(readLayout(damaged, def, all)).toMatchObject({ left: "gone", sidebarWidth: 900, rightWidth: 260 })
  const has = (_dock: string, id: string) => id !== "gone"
  expect(readLayout(damaged, def, has)).toEqual({ ...defaultLayout(def, has), sidebarWidth: 900, rightWidth: 260 })
  expect(readLayout("layout", def, has)).toEqual(defaultLayout(def, has))
})

test("a layout comes back as it was left, until it is reset", async () => {
  const kept = new Map<string, string>()
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => kept.set(key, text),
  })
  vi.resetModules()
  // Stands for a restart: the modules start afresh while the map keeps its text. Panels are
  // offered before restoreLayout, which would otherwise find none of them and fall back to closed
  // side bars.
  const open = async () => {
    vi.resetModules()
    const [memory, shell, panels] = [await import("./layout-memory"), await import("./shell"), await import("./panels")]
    panels.offerPanels(PANELS)
    memory.restoreLayout()
    return { ...memory, ...shell }
  }
  let window = await open()
  window.setBottomTab("mixer")
  window.useLayout("color")
  expect([window.bottomTab(), window.layoutChanged("editing"), window.layoutChanged("color")]).toEqual([
    "timeline",
    true,
    false,
  ])
  window.setRightWidth(500)
  // A window that is too narrow now may be a wide one by then.
  window.setSidesAway(new Set(["sidebar", "right"]))
  // Only isOpen heeds the sides put away. The memory reads what is wanted, so both bars are open
  // after the restart below.
  expect([window.sidebarOpen(), window.rightOpen()]).toEqual([false, false])
  window = await open()
  expect([window.layout(), window.rightWidth()]).toEqual(["color", 500])
  expect([window.sidebarOpen(), window.rightOpen()]).toEqual([true, true])
  window.resetLayout()
  window.useLayout("editing")
  expect([window.bottomTab(), window.layoutChanged("color")]).toEqual(["mixer", false])
  // A layout that is back to its design loses its entry, so color is gone from the storage.
  expect(Object.keys(JSON.parse(kept.get("pelmor:layouts")!).layouts)).toEqual(["editing"])
})

test.each(["program", "export", "agent"] as const)(
  "behind a page of its own (%s) a side bar comes back before it closes",
  (page) => {
    setCover(page)
    for (const isOpen of [true, false]) {
      togglePanel("layers")
      expect([cover(), isPanelShown("left", "layers")]).toEqual([null, isOpen])
    }
    // The bar is closed by now, so this goes through showPanel, which uncovers and opens in one
    // step. It also leaves the bar open for the next page's run.
    setCover(page)
    togglePanel("layers")
    expect([cover(), isPanelShown("left", "layers")]).toEqual([null, true])
  },
)
