// One compiled project running: its code in a realm, its tree mirrored here, where everything reads it.

import type { FromRealm, Patch, SurfaceBox, ToRealm } from "../../runtime/patch/messages"
import { Mirror } from "../../runtime/patch/mirror"
import { type Props, placeOf, reshapes, type SceneNode } from "../../runtime/scene/node"
import { World } from "../../runtime/scene/world"
import type { MediaLookup } from "../../runtime/timing/media-lookup"
import { resolveWorld } from "../../runtime/timing/resolve"
import { Spans } from "../../runtime/timing/spans"
import { Failure } from "../../shared/failure"
import { keyAt } from "../../shared/source/keyed"
import { LONGEST_FILM } from "../../shared/time"
import { bridge } from "./bridge"
import { OwnPace } from "./own-pace"
import { openRealm, prepareRealm, type Realm } from "./realm"
import { RemoteHost } from "./remote-host"

const THROWN_BY_PROJECT = "This came up as the project's own code ran: look at what you changed last."

const RESTLESS =
  "The composition changes by itself without end, which left the window no time for anything else, so it was stopped."

const INIT_MS = 60_000
const SYNC_MS = 30_000
/** By then what has just run is on screen, and the start of the next realm holds nothing up. */
const SHOWN_MS = 50
/** A page's first film still has all its pictures to load. */
const FIRST_SHOWN_MS = 500
let isFirst = true
/** By then an export's encoder has written the last of what it got. */
const WRITTEN_MS = 250
/** Held work is bounded at 30 s in the realm, for up to three rounds. */
const HOLDS_MS = 100_000

/** A compiled project, as the main process answers for it. */
export interface CompileInfo {
  ok: boolean
  /** What runs; after a failed compile it is the last good build, where there is one. */
  code?: string
  error?: string
  /** Props of keyed elements by file and id. */
  overrides?: Record<string, Record<string, Props>>
}

/** The pictures, sounds and facts of files behind a mount. */
export interface MountMedia extends MediaLookup {
  /** Best effort as it plays, or each frame exactly. */
  live: boolean
  /** The clock runs at normal speed, at which media elements keep step by themselves. */
  playing: boolean
  /** Moves with every fact that timing derives from. */
  readonly version: number
  pauseAll(): void
  /** Lets go of what belongs to nodes that left the tree. */
  prune(root: SceneNode | undefined): void
  dispose(): void
}

/** Opens the media of one mount. It says when facts that timing derives from changed, and when pixels arrived. */
export type OpenMedia<Media> = (projectId: () => string, invalidate: () => void, notify: () => void) => Media

export interface MountOptions<Media> {
  projectId: string
  openMedia: OpenMedia<Media>
  /** What the inspector showed before. */
  inspect?: Record<string, unknown>
  /** It will want all of the machine: the next realm starts when it is over. */
  isLong?: boolean
  onChange?: () => void
  /** Hears, as a sentence, why the composition stopped though nobody closed it. */
  onStopped?: (why: string) => void
}

export class Mount<Media extends MountMedia = MountMedia> {
  readonly world = new World()
  readonly host: RemoteHost
  readonly media: Media
  projectId: string
  overrides: NonNullable<CompileInfo["overrides"]> = {}
  code = ""
  /** Why data that the composition had frames wait for isn't there. */
  lostData: string | undefined

  readonly #mirror = new Mirror(this.world)
  readonly #isLong: boolean
  readonly #onStopped: (why: string) => void
  readonly #pace = new OwnPace()
  #realm: Realm | undefined
  #hasRun = false
  /** Why the mount ended. */
  #ended: string | undefined
  readonly #calls = new Map<number, Call>()
  #lastCall = 0
  /** What can have moved in time since everything's times were last resolved. */
  readonly #moved = new Set<SceneNode>()
  readonly #boxes = new Map<number, string>()
  #pendingBoxes: SurfaceBox[] = []
  #isPushing = false
  #isPruning = false
  /** The last answer said that there is nothing to wait for. */
  #isIdle = false
  /** The last answer came with what the project draws by itself. */
  #hasSurfaces = false
  /** What came while the tree has to stay as it is. */
  #waiting: Partial<FromRealm>[] | undefined
  #spans: { timing: number; media: number; spans: Spans } | undefined
  #overridden: { shape: number; nodes: [SceneNode, Props][] } | undefined

  constructor({
    projectId,
    openMedia,
    inspect = {},
    isLong = false,
    onChange,
    onStopped = () => {},
  }: MountOptions<Media>) {
    this.projectId = projectId
    this.#isLong = isLong
    this.#onStopped = onStopped
    this.host = new RemoteHost(inspect, () => this.#push())
    this.media = openMedia(
      () => this.projectId,
      () => {
        this.#spans = undefined
        this.world.invalidate()
        onChange?.()
      },
      () => {
        this.world.notify()
        onChange?.()
      },
    )
    if (onChange) this.world.onChange(onChange)
    this.world.touched = this.#moved
    this.world.surfaceBox = (node, width, height) => this.#size(node, width, height)
  }

  /** Runs the project and resolves once its tree stands here; fails with the sentence that says why it can't. */
  async run({ code, error, overrides = {} }: CompileInfo): Promise<void> {
    if (code === undefined) throw new Error(error ?? "There is no compiled code to run.")
    if (this.#hasRun || this.#ended) throw new Error("This mount has already run.")
    this.#hasRun = true
    this.overrides = overrides
    this.code = code
    const realm = await openRealm()
    if (this.#ended) {
      realm.close()
      throw new Error(this.#ended)
    }
    this.#realm = realm
    realm.port.onmessage = (event) => this.#hear(event)
    realm.onLost((why) => this.#stop(why))
    const { holding } = this.host
    try {
      await this.#call({ type: "init", code, state: this.host.snapshot(), holding }, INIT_MS)
    } finally {
      if (!this.#isLong) setTimeout(prepareRealm, isFirst ? FIRST_SHOWN_MS : SHOWN_MS)
      isFirst = false
    }
    this.#requireLengths()
  }

  #requireLengths(): void {
    const spans = this.spans()
    for (const clip of this.world.scenes().flatMap((scene) => scene.nodeChildren())) {
      const { end = 0 } = spans.get(clip) ?? {}
      if (end <= LONGEST_FILM || end === Infinity) continue
      const [ends, longest] = [end, LONGEST_FILM].map((seconds) => Math.round(seconds / 3600).toLocaleString("en"))
      const where = clip.source ? `<${clip.tag}> (${clip.source})` : `<${clip.tag}>`
      throw new Error(
        `${where} ends after ${ends} hours, and no film is longer than ${longest}. Give it an earlier end.`,
      )
    }
  }

  /** Resolves once the tree here is what the composition renders at the present clock. */
  async sync(): Promise<void> {
    if (!this.#realm && !this.#ended) return
    this.#isIdle = false
    const { pending, patch } = await this.#call({ type: "state", ...this.#takeChanges() }, SYNC_MS)
    this.#isIdle = pending === false
    this.#hasSurfaces = patch.surfaces !== undefined
  }

  /**
   * Whether the composition may go on before its tree is drawn. It may not while something is still on its way, or where
   * the draw decides how large the project's own canvases are.
   */
  get mayGoOn(): boolean {
    return this.#isIdle && !this.#hasSurfaces
  }

  /** From now on the tree stays as it is; whatever the composition renders waits for `followAgain`. */
  keepTree(): void {
    this.#waiting ??= []
  }

  followAgain(): void {
    const waiting = this.#waiting ?? []
    this.#waiting = undefined
    for (const message of waiting) this.#receive(message)
  }

  /** Waits for what the composition holds a frame for; tells whether some of it is still pending. */
  async settleHolds(): Promise<boolean> {
    if ((!this.#realm && !this.#ended) || this.#isIdle) return false
    const { pending, lost } = await this.#call({ type: "holds" }, HOLDS_MS)
    if (Array.isArray(lost) && lost.length > 0) this.lostData ??= String(lost[0])
    return Boolean(pending)
  }

  /** Whether the last draw gave surfaces a size that the composition has yet to hear of, and to draw in. */
  get hasSizedSurfaces(): boolean {
    return this.#pendingBoxes.length > 0
  }

  /** When everything plays. The same object for as long as nothing moves in time. */
  spans(): Spans {
    const { timing } = this.world
    const { version } = this.media
    const last = this.#spans
    if (last?.timing === timing && last.media === version) return last.spans
    // A fact of a file can move anything.
    const known = last?.media === version ? new Spans(last.spans, this.#moved) : new Spans()
    this.#moved.clear()
    const spans = resolveWorld(this.world.stage, this.media, known)
    this.#spans = { timing, media: version, spans }
    return spans
  }

  /** The scene with that id, else the one at work. */
  scene(id?: string): SceneNode {
    if (!id) {
      const scene = this.world.activeScene() ?? this.world.scenes()[0]
      if (!scene) throw new Error("The project has no scene: add a <scene> to the <stage>.")
      return scene
    }
    const found = this.world.find(id)
    if (found.tag === "scene") return found
    const around = enclosingScene(found)
    const hint = around ? `; it plays in scene "${around.id}", so pass that id` : ""
    throw new Error(`"${id}" is a <${found.tag}>, not a scene${hint}.`)
  }

  setPlayback(isPlaying: boolean, rate = 1): void {
    this.media.playing = isPlaying && rate === 1
    this.host.setPlaying(isPlaying)
  }

  destroy(): void {
    this.#end("This mount was closed.")
    this.media.pauseAll()
    this.media.dispose()
    if (this.#isLong) setTimeout(prepareRealm, WRITTEN_MS)
  }

  /** Ends a composition that went away by itself or does harm. What it has rendered stays. */
  #stop(why: string): void {
    if (this.#ended) return
    this.#end(why)
    this.#onStopped(why)
  }

  #end(why: string): void {
    if (this.#ended) return
    this.#ended = why
    for (const id of [...this.#calls.keys()]) this.#answer(id)?.fail(new Error(why))
    this.#post({ type: "dispose" })
    this.#realm?.close()
    // Whoever still holds the tree holds no frame with it.
    this.#realm = undefined
    this.world.surfaceBox = undefined
  }

  /** Sends a request and resolves with its answer, whose patch is applied by then. */
  #call(message: Request, limitMs: number): Promise<FromRealm> {
    if (this.#ended) return Promise.reject(new Error(this.#ended))
    const id = ++this.#lastCall
    return new Promise((resolve, fail) => {
      const giveUp = () => {
        const limit = `${limitMs / 1000} s`
        this.#answer(id)?.fail(new Error(`The composition did not answer within ${limit}; it may be stuck in a loop.`))
      }
      this.#calls.set(id, { resolve, fail, late: setTimeout(giveUp, limitMs) })
      this.#post({ ...message, id })
    })
  }

  #post(message: ToRealm): void {
    this.#pace.ask()
    this.#realm?.port.postMessage(message)
  }

  /** Takes a request out of those that wait. */
  #answer(id: unknown): Call | undefined {
    const call = this.#calls.get(id as number)
    clearTimeout(call?.late)
    this.#calls.delete(id as number)
    return call
  }

  #hear(event: MessageEvent): void {
    const from = performance.now()
    this.#receive(event.data)
    // Whoever follows the tree has looked at it by then.
    queueMicrotask(() => {
      if (this.#pace.isTooMuch(from, performance.now())) this.#stop(RESTLESS)
    })
  }

  /** What comes from the realm is project code's word: everything is checked. */
  #receive(message: Partial<FromRealm> | null): void {
    if (this.#ended || message?.type !== "patch") return
    if (this.#waiting) {
      this.#waiting.push(message)
      // It has answered in time.
      clearTimeout(this.#calls.get(message.id as number)?.late)
      return
    }
    this.#apply(message.patch)
    const call = this.#answer(message.id)
    if (typeof message.error === "string")
      call?.fail(new Failure("failed", message.error, { advice: THROWN_BY_PROJECT }))
    else call?.resolve(message as FromRealm)
  }

  #apply(patch: Patch | undefined): void {
    for (const entry of Array.isArray(patch?.inspect) ? patch.inspect : []) {
      if (Array.isArray(entry) && typeof entry[0] === "string") this.host.defaulted(entry[0], entry[1])
    }
    const applied = this.#mirrored(patch)
    if (applied === "pixels") this.world.notify()
    if (applied === "shape") {
      this.world.reshape()
      this.#prune()
    }
    if (applied === "shape" || applied === "graph") {
      if (this.#applyOverrides()) this.world.reshape()
      else if (applied === "graph") this.world.invalidate(this.#mirror.hasRetimed)
    }
  }

  #mirrored(patch: unknown): ReturnType<Mirror["apply"]> {
    try {
      return this.#mirror.apply(patch)
    } catch (error) {
      // Part of it may have landed, and nothing may go on showing the tree as it was.
      this.#spans = undefined
      console.error("[mount] a patch from the composition could not be applied:", error)
      return "shape"
    }
  }

  /** Lays the kept props over keyed elements; tells whether that changed an address. */
  #applyOverrides(): boolean {
    const { shape } = this.world
    if (this.#overridden?.shape !== shape) this.#overridden = { shape, nodes: this.#findOverridden() }
    let hasMoved = false
    for (const [node, props] of this.#overridden.nodes) {
      hasMoved ||= Object.keys(props).some((name) => reshapes(node, name) && node.props[name] !== props[name])
      Object.assign(node.props, props)
      this.#moved.add(node)
    }
    return hasMoved
  }

  #findOverridden(): [SceneNode, Props][] {
    const files = new Map(Object.entries(this.overrides).map(([file, ids]) => [file, new Map(Object.entries(ids))]))
    if (files.size === 0) return []
    return [...this.world.root.walk()].flatMap((node): [SceneNode, Props][] => {
      const kept = node.file ? files.get(node.file) : undefined
      const place = kept && placeOf(node)
      if (!kept || !node.id || place === undefined) return []
      const props = kept.get(keyAt(node.id, place)) ?? (node.keyed ? kept.get(node.id) : undefined)
      return props ? [[node, props]] : []
    })
  }

  /** Sends what changed, once for all that changes within one turn. The realm answers only if its graph changed. */
  #push(): void {
    if (this.#isPushing || !this.#realm || this.#ended) return
    this.#isPushing = true
    queueMicrotask(() => {
      this.#isPushing = false
      const changes = this.#takeChanges()
      if (!this.#ended && (changes.boxes || Object.keys(changes.state).length > 0)) {
        this.#post({ type: "state", ...changes })
      }
    })
  }

  #takeChanges() {
    const boxes = this.#pendingBoxes
    this.#pendingBoxes = []
    return { state: this.host.take() ?? {}, ...(boxes.length > 0 && { boxes }) }
  }

  /** An element that comes and goes with time is a new node each time: its old media would stay loaded. */
  #prune(): void {
    if (this.#isPruning) return
    this.#isPruning = true
    queueMicrotask(() => {
      this.#isPruning = false
      if (!this.#ended) this.media.prune(this.world.root)
    })
  }

  /** The realm owns the canvas of a surface, so it hears the box that drawing gave it. */
  #size(node: SceneNode, width: number, height: number): void {
    const uid = this.#mirror.uidOf(node)
    if (uid === undefined || this.#boxes.get(uid) === `${width}x${height}`) return
    this.#boxes.set(uid, `${width}x${height}`)
    this.#pendingBoxes.push([uid, width, height])
    this.#push()
  }
}

/** A mount for one job in the background, whose output can't depend on what the editor shows. */
export async function freshMount<Media extends MountMedia>(
  options: Omit<MountOptions<Media>, "onChange">,
): Promise<Mount<Media>> {
  const info = await bridge.invoke("project:compile", options.projectId)
  if (!info.ok && !info.code) {
    throw new Failure("failed", info.error ?? "The project failed to compile.", { doesNotCompile: true })
  }
  const mount = new Mount(options)
  mount.host.holding = true
  mount.media.live = false
  try {
    await mount.run(info)
  } catch (error) {
    mount.destroy()
    throw error
  }
  return mount
}

interface Call {
  resolve(answer: FromRealm): void
  fail(error: Error): void
  late: ReturnType<typeof setTimeout>
}

type WithoutId<Message> = Message extends { id?: number } ? Omit<Message, "id"> : never
type Request = WithoutId<ToRealm>

export function enclosingScene(node: SceneNode): SceneNode | undefined {
  let above = node.parent
  while (above && above.tag !== "scene") above = above.parent
  return above
}
