// A film on disk whose edits are planned, written and seen again as the editor does it, without a window.

import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { onTestFinished } from "vitest"
import { compileProject } from "../../../main/compiler/compile"
import { applyEdits } from "../../../main/edit/apply-edits"
import { serializeElements } from "../../../main/edit/read-source"
import { createHost } from "../../../runtime/host/host"
import { mount } from "../../../runtime/host/mount"
import type { SceneNode } from "../../../runtime/scene/node"
import { World } from "../../../runtime/scene/world"
import type { MediaInfo } from "../../../runtime/timing/media-lookup"
import { resolveWorld } from "../../../runtime/timing/resolve"
import { sceneSpan } from "../../../runtime/timing/scene-clock"
import { evaluate } from "../../../sandbox/evaluate"
import { deriveTracks } from "../lanes/derive/derive-tracks"
import type { TracksView } from "../lanes/tracks"
import type { Ctx, Timed } from "./clips/timed"
import { timedClips } from "./clips/timed-clips"
import { type EditorEdit, resolvePartEdits } from "./part-edits"
import type { Plan } from "./plan/plan"
import { cutEdits, elementsToCopy } from "./time/cut-edits"

export interface FilmOptions {
  /** Seconds that a file lasts, by its name. Others last 60 s. */
  files?: Record<string, number>
  /** The lanes that ripples elsewhere don't move, and those that are locked. */
  unsynced?: readonly string[]
  locked?: readonly string[]
}

export class TestFilm {
  #world = new World()
  readonly #view: TracksView

  private constructor(
    readonly dir: string,
    private readonly options: FilmOptions,
  ) {
    this.#view = { lanes: Object.fromEntries((options.locked ?? []).map((lane) => [lane, { locked: true }])) }
  }

  /** Opens a film with these elements in its scene, one a line. */
  static async open(elements: string, fps: number, options: FilmOptions = {}): Promise<TestFilm> {
    const dir = await mkdtemp(join(tmpdir(), "pelmor-film-"))
    onTestFinished(() => rm(dir, { recursive: true }))
    const film = new TestFilm(dir, options)
    const lines = elements
      .trim()
      .split("\n")
      .map((line) => `  ${line.trim()}\n`)
    await writeFile(film.#path, `${HEAD} fps={${fps}}>\n${lines.join("")}${FOOT}\n`)
    await film.#show()
    return film
  }

  get #path(): string {
    return join(this.dir, "index.tsx")
  }

  /** The elements of the scene as they are written, one a line. */
  async lines(): Promise<string[]> {
    const source = await readFile(this.#path, "utf8")
    return source.slice(HEAD.length, source.indexOf(FOOT)).split("\n").slice(1, -1).map(outdent)
  }

  /** The scene as planners get it. */
  ctx(): Ctx {
    const scene = this.#world.scenes()[0]!
    const spans = this.#spans()
    const info = ({ props: { src } }: SceneNode) => (typeof src === "string" ? this.#info(src) : undefined)
    const tracks = deriveTracks(scene, {
      span: (node) => sceneSpan(spans, node),
      hasAudio: (node) => info(node)?.hasAudio ?? false,
    })
    const clips = timedClips(tracks, this.#view, { span: (node) => spans.get(node), media: info })
    const stays = [...(this.options.unsynced ?? []), ...(this.options.locked ?? [])]
    return { clips, fps: scene.fps, synced: (lane) => !stays.includes(lane) }
  }

  clip(id: string): Timed {
    return this.ctx().clips.find(({ source }) => source === `index.tsx:${id}`)!
  }

  node = (address: string) => this.#world.bySource(address)

  /** Writes a plan as one batch, and shows what it made. */
  async write(plan: Plan, more: readonly EditorEdit[] = []): Promise<void> {
    if (plan.error) throw new Error(plan.error)
    const cuts = plan.cuts ?? []
    const sources = elementsToCopy(cuts, this.node).map((node) => node.source!)
    const texts = new Map((await serializeElements(this.dir, sources)).map(({ source, jsx }) => [source, jsx]))
    const spans = this.#spans()
    const made = cutEdits(cuts, {
      node: this.node,
      span: (node) => spans.get(node),
      text: (address) => texts.get(address),
    })
    if (made.error) throw new Error(made.error)
    const edits = resolvePartEdits([...made.edits, ...plan.edits, ...more], this.node)
    const { skipped } = await applyEdits(this.dir, edits)
    if (skipped.length > 0) throw new Error(skipped.join(", "))
    await this.#show()
  }

  /** When each clip plays, in frames of the scene, and from which frame of its file. */
  frames(): Record<string, number[]> {
    const { clips, fps } = this.ctx()
    const frame = (seconds: number) => Math.round(seconds * fps * 100) / 100
    return Object.fromEntries(
      clips.map(({ source, start, end, slips, sourceIn }) => {
        const times = [frame(start), frame(end), ...(slips ? [frame(sourceIn)] : [])]
        return [source!.slice("index.tsx:".length), times]
      }),
    )
  }

  #info = (src: string): MediaInfo => {
    return { duration: this.options.files?.[src] ?? 60, hasAudio: !src.includes("silent") }
  }

  #spans = () => resolveWorld(this.#world.stage, { info: this.#info })

  async #show(): Promise<void> {
    const { ok, code, error } = await compileProject(this.dir)
    if (!ok) throw new Error(error)
    this.#world = new World()
    mount(evaluate(code!), createHost(this.#world))
  }
}

const HEAD = `export default () => <stage id="stage"><scene id="main"`
const FOOT = "</scene></stage>"

const outdent = (line: string) => line.replace(/^ {2}/, "")
