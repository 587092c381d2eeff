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
import type { PasteTimeline } from "./paste/paste"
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
  #ctx: Ctx | undefined
  readonly #view: TracksView
  readonly #names = new Map<string, string>()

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
    const lines = elements.trim().split("\n")
    const scene = lines.map((line) => `  ${line.trim()}\n`).join("")
    await writeFile(film.#path, `${HEAD} fps={${fps}}>\n${scene}${FOOT}\n`)
    await film.#show()
    return film
  }

  get #path(): string {
    return join(this.dir, "index.tsx")
  }

  /** The elements of the scene as they are written, one a line. Ids that edits gave are counted: "new1", "new2". */
  async lines(): Promise<string[]> {
    const source = await readFile(this.#path, "utf8")
    const lines = source.slice(HEAD.length, source.indexOf(FOOT)).split("\n").slice(1, -1)
    return lines.map((line) => line.trim().replace(/(?<= (?:id|follow)=")[a-z0-9]{6}(?=")/g, (id) => this.#nameOf(id)))
  }

  #nameOf(id: string): string {
    const name = this.#names.get(id) ?? `new${this.#names.size + 1}`
    this.#names.set(id, name)
    return name
  }

  /** The scene as planners get it. */
  ctx(): Ctx {
    this.#ctx ??= this.#read()
    return this.#ctx
  }

  #read(): Ctx {
    const spans = this.#spans()
    const { tracks, view, fps } = this.timeline()
    const clips = timedClips(tracks, view, { span: (node) => spans.get(node), media: this.#infoOf })
    const stays = [...(this.options.unsynced ?? []), ...(this.options.locked ?? [])]
    return { clips, fps, synced: (lane) => !stays.includes(lane) }
  }

  /** Its lanes, and what is set of them. */
  timeline(): PasteTimeline {
    const scene = this.#world.scenes()[0]!
    const spans = this.#spans()
    const hasAudio = (node: SceneNode) => this.#infoOf(node)?.hasAudio ?? false
    const tracks = deriveTracks(scene, { span: (node) => sceneSpan(spans, node), hasAudio })
    return { tracks, view: this.#view, fps: scene.fps }
  }

  clip = (id: string): Timed => this.ctx().clips.find(({ source }) => source === `index.tsx:${id}`)!

  node = (address: string) => this.#world.bySource(address)
  span = (node: SceneNode) => this.#spans().get(node)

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
    const edits = resolvePartEdits([...made.edits, ...plan.edits, ...more], this.node, this.span)
    const { skipped } = await applyEdits(this.dir, edits)
    if (skipped.length > 0) throw new Error(skipped.join(", "))
    await this.#show()
  }

  /** When each clip plays, in frames of the scene, and from which frame of its file. */
  frames(): Record<string, number[]> {
    const { clips, fps } = this.ctx()
    const spans = this.#spans()
    const frame = (seconds: number) => Math.round(seconds * fps * 100) / 100
    return Object.fromEntries(
      clips.map(({ source, slips }) => {
        const node = this.node(source!)!
        const shown = slips ? [spans.get(node)!.sourceIn] : []
        const id = source!.slice("index.tsx:".length)
        const name = /^[a-z0-9]{6}$/.test(id) ? this.#nameOf(id) : id
        return [name, [...sceneSpan(spans, node)!, ...shown].map(frame)]
      }),
    )
  }

  #info = (src: string): MediaInfo => {
    return { duration: this.options.files?.[src] ?? 60, hasAudio: !src.includes("silent") }
  }

  #infoOf = ({ props: { src } }: SceneNode) => (typeof src === "string" ? this.#info(src) : undefined)

  /** Sound is found to lie between two frames of what it is synced to. */
  #spans = () => resolveWorld(this.#world.stage, { info: this.#info, sync: () => ({ offset: 0.53, confidence: 1 }) })

  async #show(): Promise<void> {
    const { ok, code, error } = await compileProject(this.dir)
    if (!ok) throw new Error(error)
    this.#ctx = undefined
    this.#world = new World()
    mount(evaluate(code!), createHost(this.#world))
  }
}

const HEAD = `export default () => <stage id="stage"><scene id="main"`
const FOOT = "</scene></stage>"
