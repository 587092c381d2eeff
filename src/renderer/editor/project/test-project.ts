import { type Mock, onTestFinished, vi } from "vitest"
import type { Props, SceneNode } from "../../../runtime/scene/node"
import { mount as mountTree, node } from "../../../runtime/scene/test-tree"
import { resolveWorld } from "../../../runtime/timing/resolve"
import type { EditResult } from "../../../shared/source/edits"
import type { BrowserMedia } from "../../host/media/browser-media"
import { RemoteHost } from "../../host/remote-host"
import { createEditorProject, type EditorProject } from "./editor-project"
import type { Main } from "./main"
import type { OpenMount, ProjectBuild } from "./picture/build"
import type { PreviewMount } from "./picture/picture"

// To draw takes a browser.
vi.mock("./picture/complete-picture", () => ({ completePicture: async () => {} }))

export interface TestProject {
  project: EditorProject
  /** What the main process was asked, by channel; a test can say what it answers. */
  asked: Record<string, Mock>
  /** Sends an event of the main process. */
  tell(event: string, ...values: unknown[]): Promise<void>
  listeners(): number
  /** The mounts so far, the last one on show. */
  mounts: PreviewMount[]
}

/**
 * An open project without a window: `build` says what it compiles to each time, `tree` what that renders, `run` how its
 * code does.
 */
export function testProject(
  tree: () => SceneNode,
  build: () => Partial<ProjectBuild> = () => ({}),
  run: PreviewMount["run"] = async () => {},
): TestProject {
  const listeners = new Map<string, Set<(...values: never[]) => void>>()
  const mounts: PreviewMount[] = []
  const written: EditResult = { skipped: [], inserted: [], ids: {}, files: ["index.tsx"] }
  const asked: Record<string, Mock> = {
    "project:info": vi.fn(async () => ({ id: "film", name: "Film", dir: "/film" })),
    "project:watch": vi.fn(async () => {}),
    "project:compile": vi.fn(async () => ({ ok: true, number: 1, code: "…", ...build() })),
    "project:current-build": vi.fn(async () => 1),
    "project:assets": vi.fn(async () => ({ folders: [], assets: [], bins: [] })),
    "project:asset-library": vi.fn(async () => ({ root: "/shared", workspace: null, assets: [] })),
    "project:undo-state": vi.fn(async () => undefined),
    "project:view-set": vi.fn(async () => {}),
    "project:apply-edits": vi.fn(async () => written),
    "project:history-jump": vi.fn(async () => true),
    "app:log": vi.fn(async () => {}),
  }
  const main = {
    invoke: (channel: string, ...values: unknown[]) => asked[channel]!(...values),
    on(event: string, listener: (...values: never[]) => void) {
      const heard = listeners.get(event) ?? new Set()
      listeners.set(event, heard.add(listener))
      return () => heard.delete(listener)
    },
  }
  const openMount: OpenMount = (inspect, onChange) => {
    const mount = testMount(tree(), run, inspect, onChange)
    mounts.push(mount)
    return mount
  }
  const project = createEditorProject("film", main as unknown as Main, openMount)
  // It would go on to draw itself for the list of projects, which takes a browser.
  onTestFinished(() => {
    globalThis.cancelAnimationFrame ??= () => {}
    project.dispose()
  })
  return {
    project,
    asked,
    mounts,
    listeners: () => [...listeners.values()].reduce((sum, { size }) => sum + size, 0),
    async tell(event, ...values) {
      for (const listener of [...(listeners.get(event) ?? [])]) listener(...(values as never[]))
      await settled()
    },
  }
}

/** A stage with one scene, of 25 frames a second. */
export function scene(props: Props, ...children: SceneNode[]): SceneNode {
  const own = { __source: "index.tsx:main", active: true, fps: 25, ...props }
  return node("stage", { __source: "index.tsx:stage" }, node("scene", own, ...children))
}

/** Takes the place of a display: gives the operation that shows its next frame. */
export function testDisplay(): (ms?: number) => void {
  let now = 0
  let next: FrameRequestCallback | undefined
  vi.stubGlobal("requestAnimationFrame", (draw: FrameRequestCallback) => {
    next = draw
  })
  vi.stubGlobal("cancelAnimationFrame", () => {
    next = undefined
  })
  vi.spyOn(performance, "now").mockImplementation(() => now)
  return (ms = 20) => {
    now += ms
    const draw = next
    next = undefined
    draw?.(now)
  }
}

/** Lets everything happen that waits for nothing but its turn. */
export const settled = () => new Promise<void>((end) => setImmediate(end))

function testMount(
  tree: SceneNode,
  run: PreviewMount["run"],
  inspect: Record<string, unknown>,
  onChange: () => void,
): PreviewMount {
  const world = mountTree(tree)
  world.onChange(onChange)
  const media = {
    info: () => undefined,
    follow: vi.fn(),
    takeOver: vi.fn(),
    pauseAll: vi.fn(),
    syncAudio: vi.fn(),
    standBy: vi.fn(),
    refreshFiles: vi.fn(async () => []),
    droppedFrames: () => 0,
  } as Partial<BrowserMedia> as BrowserMedia
  return {
    world,
    media,
    host: new RemoteHost(inspect, () => {}),
    overrides: {},
    spans: () => resolveWorld(world.stage, media),
    run,
    setPlayback: vi.fn(),
    destroy: vi.fn(),
  }
}
