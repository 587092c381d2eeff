// Serves one mount over one port: runs the project and tells the host what it renders.

import { batch, createSignal } from "solid-js"
import { createHost, type Host } from "../runtime/host/host"
import { mount } from "../runtime/host/mount"
import { emptyPatch, SceneEncoder } from "../runtime/patch/encoder"
import type { FromRealm, Patch, RealmState, ToRealm } from "../runtime/patch/messages"
import { pack } from "../runtime/patch/pack"
import { scrubPatch } from "../runtime/patch/scrub"
import { syncSurfaceSize } from "../runtime/scene/surface"
import { World } from "../runtime/scene/world"
import { evaluate } from "./evaluate"
import { loadNamedFonts } from "./fonts"

/** Held work may hold further work; after so many rounds the host hears that some is pending. */
const HOLD_PASSES = 3

type Message<Type extends ToRealm["type"]> = Extract<ToRealm, { type: Type }>
type Reply = Pick<FromRealm, "id" | "error" | "pending" | "lost">

export function serveComposition(port: MessagePort): void {
  const composition = new Composition(port)
  port.onmessage = ({ data }) => composition.receive(data)
}

class Composition {
  #host: Host | undefined
  #encoder: SceneEncoder | undefined
  #dispose = () => {}
  readonly #toldDefaults = new Set<string>()
  #queue = Promise.resolve()
  #isFlushQueued = false

  constructor(private readonly port: MessagePort) {}

  /** Takes up messages one at a time, so that each reply holds every change made before it. */
  receive(message: ToRealm | undefined): void {
    this.#enqueue(() => this.#handle(message), (message as { id?: number } | undefined)?.id)
  }

  #handle(message: ToRealm | undefined): Promise<void> | void {
    switch (message?.type) {
      case "init":
        return this.#init(message)
      case "state":
        return this.#update(message)
      case "holds":
        return this.#settleHolds(message)
      case "dispose":
        return this.#end()
    }
  }

  #enqueue(job: () => Promise<void> | void, id?: number): void {
    this.#queue = this.#queue.then(job).catch((error) => {
      console.error("[composition]", error)
      // Whoever waits hears why, instead of waiting out its time limit.
      if (id !== undefined) this.port.postMessage({ type: "patch", id, patch: {}, error: messageOf(error) })
    })
  }

  async #init({ id, code, state, holding }: Message<"init">): Promise<void> {
    if (this.#host) return this.#flush({ id, error: "This composition is already running." })
    await loadNamedFonts(code)
    const world = new World()
    const host = createHost(world, Object.entries(state.inspect ?? {}))
    host.holding = Boolean(holding)
    this.#host = host
    this.#setState(state)
    this.#encoder = new SceneEncoder(world.root)
    world.onChange(() => this.#flushSoon())
    try {
      this.#dispose = mount(evaluate(code), host)
    } catch (error) {
      return this.#flush({ id, error: messageOf(error) })
    }
    await soon()
    return this.#flush({ id })
  }

  async #update({ id, state, boxes }: Message<"state">): Promise<void> {
    for (const [uid, width, height] of boxes ?? []) {
      const node = this.#encoder?.nodes.get(uid)
      if (node) syncSurfaceSize(node, width, height)
    }
    // A canvas of another size is blank, so whatever draws by the clock draws again.
    this.#setState(boxes ? { time: this.#host?.time(), ...state } : state)
    await soon()
    return this.#flush(id === undefined ? {} : { id, pending: this.#isHeld() || document.fonts.status === "loading" })
  }

  async #settleHolds({ id }: Message<"holds">): Promise<void> {
    for (let pass = 0; pass < HOLD_PASSES && this.#isHeld(); pass++) await Promise.all(this.#host!.holds)
    await document.fonts.ready
    // Work that ended meanwhile may have drawn into a canvas without a change of the graph.
    return this.#flush({ id, pending: this.#isHeld(), lost: [...this.#host!.lost] })
  }

  #end(): void {
    try {
      this.#dispose()
    } catch (error) {
      console.warn("[composition] cleanup failed:", messageOf(error))
    }
    this.#host = undefined
    this.#encoder = undefined
    this.port.close()
  }

  #isHeld(): boolean {
    return (this.#host?.holds.size ?? 0) > 0
  }

  /** All that depends on the clock and the inspector sees the changes together. */
  #setState({ time, delta, playing, resolution, inspect }: RealmState): void {
    const host = this.#host
    if (!host) return
    batch(() => {
      if (typeof time === "number") host.setTime(time)
      if (typeof delta === "number") host.setDelta(delta)
      if (typeof playing === "boolean") host.setPlaying(playing)
      if (typeof resolution === "number") host.setResolution(resolution)
      for (const [key, value] of Object.entries(inspect ?? {})) {
        const signal = host.inspect.get(key)
        if (signal) signal[1](() => value)
        else host.inspect.set(key, createSignal(value))
      }
    })
  }

  /** Changes that come together leave together. */
  #flushSoon(): void {
    if (this.#isFlushQueued) return
    this.#isFlushQueued = true
    this.#enqueue(() => {
      this.#isFlushQueued = false
      const patch = this.#encode()
      if (!emptyPatch(patch)) this.#post(patch, {})
    })
  }

  /**
   * Sends what changed together with all surfaces: a project draws into them from effects that need not touch the
   * graph.
   */
  async #flush(reply: Reply): Promise<void> {
    const patch = this.#encode()
    const surfaces = await this.#copySurfaces()
    if (surfaces.length > 0) patch.surfaces = surfaces
    if (!emptyPatch(patch) || reply.id !== undefined) this.#post(patch, reply)
  }

  #encode(): Patch {
    const patch = this.#encoder?.encode() ?? {}
    const defaults = [...(this.#host?.inspectDefaults ?? [])].filter(([key]) => !this.#toldDefaults.has(key))
    for (const [key] of defaults) this.#toldDefaults.add(key)
    if (defaults.length > 0) patch.inspect = defaults
    return patch
  }

  /** All at once: a canvas that the GPU draws may be blank again in the next task. */
  async #copySurfaces(): Promise<[number, ImageBitmap][]> {
    const surfaces = [...(this.#encoder?.surfaces ?? [])].filter(({ element }) => element!.width * element!.height > 0)
    // One that lost its drawing context can't be read; the host keeps the last frame it had.
    const copies = await Promise.all(surfaces.map(({ element }) => createImageBitmap(element!).catch(() => undefined)))
    return surfaces.flatMap(({ uid }, i): [number, ImageBitmap][] => (copies[i] ? [[uid, copies[i]]] : []))
  }

  #post(changes: Patch, reply: Reply): void {
    const patch = pack(changes)
    const message: FromRealm = { type: "patch", patch, ...reply }
    const bitmaps = patch.surfaces?.map(([, bitmap]) => bitmap) ?? []
    try {
      this.port.postMessage(message, bitmaps)
    } catch {
      const left = new Set(scrubPatch(patch))
      if (left.size > 0) {
        const names = [...left].join(", ")
        console.warn(
          `[composition] these props hold values that cannot leave the composition and were left out: ${names}`,
        )
      }
      this.port.postMessage(message, bitmaps)
    }
  }
}

/** Lets work run that was queued to run at once. */
const soon = () => Promise.resolve()

/** Project code can throw anything. */
function messageOf(error: unknown): string {
  const message = (error as Error | undefined)?.message
  return message ? String(message) : String(error)
}
