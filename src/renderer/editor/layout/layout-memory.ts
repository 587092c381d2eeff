// The layout in use, and what each layout remembers of the changes that were made while it was.

import { batch, createEffect, createMemo, createRoot, createSignal, on, untrack } from "solid-js"
import { isRecord } from "../../../shared/is-record"
import {
  defaultLayout,
  isLayout,
  type LayoutDef,
  type LayoutId,
  type LayoutState,
  layoutDef,
  readLayout,
  sameLayout,
} from "./layouts"
import * as shell from "./shell"

const KEY = "pelmor:layouts"

interface Memory {
  current: LayoutId
  /** Without those that are as designed, so that a panel of a later build shows up in them. */
  layouts: Partial<Record<LayoutId, LayoutState>>
}

const kept = read()
const [layout, setLayout] = createSignal<LayoutId>(kept?.current ?? "editing")
const [memory, setMemory] = createSignal(kept?.layouts ?? {})

/** The layout in use. */
export { layout }

/** Puts the window as it was left. Runs once, before anything is drawn; gives the operation that stops remembering. */
export function restoreLayout(): () => void {
  apply(readLayout(kept ? memory()[layout()] : liveLayout(), layoutDef(layout())))
  return createRoot((stop) => {
    const live = createMemo(liveLayout, undefined, { equals: sameLayout })
    createEffect(on([layout, live], ([id, state]) => remember(id, state), { defer: true }))
    return stop
  })
}

function liveLayout(): LayoutState {
  return {
    left: shell.leftPanel(),
    leftOpen: shell.sidebarWanted(),
    right: shell.rightTab(),
    rightOpen: shell.rightWanted(),
    bottom: shell.bottomTab(),
    meters: shell.metersShown(),
    source: shell.sourceDocked(),
    sidebarWidth: shell.sidebarWidth(),
    rightWidth: shell.rightWidth(),
    projectView: shell.projectView(),
  }
}

export function useLayout(id: LayoutId): void {
  if (id === layout()) return
  batch(() => {
    setLayout(id)
    apply(readLayout(memory()[id], layoutDef(id)))
  })
}

/** Puts the layout in use back to its design. */
export function resetLayout(): void {
  apply(defaultLayout(layoutDef(layout())))
}

/** Whether a layout is no longer as designed. */
export function layoutChanged(id: LayoutId): boolean {
  const def = layoutDef(id)
  return !sameLayout(id === layout() ? liveLayout() : readLayout(memory()[id], def), defaultLayout(def))
}

function apply(state: LayoutState): void {
  batch(() => {
    shell.setLeftPanel(state.left)
    shell.setSidebarOpen(state.leftOpen)
    shell.setRightTab(state.right)
    shell.setRightOpen(state.rightOpen)
    shell.setBottomTab(state.bottom)
    shell.setMetersShown(state.meters)
    shell.setSourceDocked(state.source)
    shell.setSidebarWidth(state.sidebarWidth)
    shell.setRightWidth(state.rightWidth)
    shell.setProjectView(state.projectView)
  })
}

function remember(id: LayoutId, state: LayoutState): void {
  const def: LayoutDef = layoutDef(id)
  const { [id]: _, ...others } = untrack(memory)
  const layouts = sameLayout(state, defaultLayout(def)) ? others : { ...others, [id]: state }
  setMemory(layouts)
  try {
    localStorage.setItem(KEY, JSON.stringify({ current: id, layouts } satisfies Memory))
  } catch {
    // A full or blocked storage costs the memory, never the layout.
  }
}

function read(): Memory | undefined {
  try {
    const record: unknown = JSON.parse(localStorage.getItem(KEY) ?? "null")
    if (!isRecord(record) || !isLayout(record.current)) return undefined
    return { current: record.current, layouts: isRecord(record.layouts) ? record.layouts : {} }
  } catch {
    return undefined
  }
}
