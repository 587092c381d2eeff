import type { HarnessInfo } from "../../shared/chat/harness-info"
import type { HarnessId } from "../../shared/chat/transcript"
import { sentenceOf } from "../../shared/text/plain-words"
import { type HostEnv, hostEnv, quickEnv, which } from "../programs/host-env"
import { holdOf } from "./folder-rule/confinement"
import { driversOf, type Harness, harnesses, harnessOf } from "./harnesses"
import type { Driver } from "./session"

/** How long a probe's result counts as fresh: a probe starts several programs. */
const FRESH_MS = 60_000

export interface ProgramPlace {
  bin: string
  env: HostEnv
  cageDir?: string
}

/** What is known of each agent program. */
export class HarnessRegistry {
  readonly #onChange: (list: HarnessInfo[]) => void
  readonly #infos = new Map<HarnessId, HarnessInfo>(
    harnesses.map((harness) => [harness.id, { ...baseInfo(harness), status: "checking", detail: undefined }]),
  )
  readonly #gaps = new Map<HarnessId, string | undefined>()
  readonly #probing = new Map<HarnessId, Promise<HarnessInfo>>()

  /** Their cages are kept in `cageDir`. */
  constructor(
    onChange: (list: HarnessInfo[]) => void = () => {},
    readonly cageDir?: string,
  ) {
    this.#onChange = onChange
    void this.#lookQuickly()
  }

  list(): HarnessInfo[] {
    return harnesses.map(({ id }) => ({ ...this.#infos.get(id)!, gap: this.#gaps.get(id) }))
  }

  /** Finds out what holds them here, which takes a moment the first time. */
  async lookForGaps(env = quickEnv()): Promise<void> {
    const before = JSON.stringify([...this.#gaps])
    for (const { id } of harnesses) this.#gaps.set(id, (await holdOf(id, { env, cageDir: this.cageDir })).gap)
    if (JSON.stringify([...this.#gaps]) !== before) this.#onChange(this.list())
  }

  /** The drivers to try, in order. */
  drivers(id: HarnessId): Driver[] {
    return driversOf(harnessOf(id))
  }

  /** The program and what it needs around it. */
  async resolve(id: HarnessId): Promise<ProgramPlace> {
    const harness = harnessOf(id)
    const env = await hostEnv()
    const bin = await find(harness, env)
    if (bin) return { bin, env, cageDir: this.cageDir }
    throw new Error(`${harness.label} is not installed (or not on your PATH). Install it, or pick another agent.`)
  }

  /** Looks anew, unless the last look was just now; whoever asks meanwhile gets the same answer. */
  async probe(id: HarnessId, force = false): Promise<HarnessInfo> {
    const harness = harnessOf(id)
    const known = this.#infos.get(id)!
    if (!force && known.checkedAt !== undefined && Date.now() - known.checkedAt < FRESH_MS) return known
    const running = this.#probing.get(id)
    if (running) return running
    const probing = this.#probe(harness, force).finally(() => this.#probing.delete(id))
    this.#probing.set(id, probing)
    return probing
  }

  async probeAll(force = false): Promise<HarnessInfo[]> {
    await Promise.all(harnesses.map(({ id }) => this.probe(id, force)))
    return this.list()
  }

  /** What is known of it is out of date, as when it turned out to be signed out. */
  invalidate(id: HarnessId): void {
    this.#infos.set(id, { ...this.#infos.get(id)!, checkedAt: 0 })
  }

  async #probe(harness: Harness, anew: boolean): Promise<HarnessInfo> {
    const env = await hostEnv({ anew })
    const path = await find(harness, env)
    const base = baseInfo(harness, path)
    const found = path
      ? await harness
          .probe({ bin: path, env, signIn: harness.signIn })
          .catch((error) => ({ status: "error", detail: sentenceOf(error) }) as const)
      : {}
    const info: HarnessInfo = { ...base, ...found, checkedAt: Date.now() }
    this.#infos.set(harness.id, info)
    this.#onChange(this.list())
    return info
  }

  /** Without a login shell, which can take seconds. */
  async #lookQuickly(): Promise<void> {
    const env = quickEnv()
    for (const harness of harnesses) {
      const path = await find(harness, env)
      if (this.#infos.get(harness.id)?.checkedAt === undefined) this.#infos.set(harness.id, baseInfo(harness, path))
    }
    this.#onChange(this.list())
  }
}

async function find({ bins }: Harness, env: HostEnv): Promise<string | undefined> {
  for (const name of bins) {
    const path = await which(name, env)
    if (path) return path
  }
  return undefined
}

function baseInfo(harness: Harness, path?: string): HarnessInfo {
  const { id, label, unverified } = harness
  const isOneshot = driversOf(harness).every((driver) => driver.id.startsWith("oneshot"))
  return {
    ...{ id, label, path, unverified, models: [] },
    ...(path ? { status: "checking" } : { status: "not-installed", detail: `Install ${label}, then refresh` }),
    mode: isOneshot ? "one-shot" : "two-way",
  }
}
