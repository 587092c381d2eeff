// The page's compiled shaders. They belong to its one GPU device, and go with it when it is lost.

import { NO_SOURCE } from "../../../runtime/shader/reflect"
import { invalidInput } from "../../../shared/failure"
import { compileShader, type Program } from "./compile"
import { type Gpu, openGpu, Retryable } from "./gpu"
import { heldUpBy } from "./gpu-work"

/** A GPU that was lost is there again by then. */
const COMES_BACK_MS = 1000

const ENDLESS =
  "The shader took so long that the GPU had to be started anew, so it isn't run again. Give its loops an end, or fewer steps."

const REOPEN_AFTER_MS = 10_000
/** Also the most shaders that one frame can use. */
const MAX_PROGRAMS = 256

interface Session {
  /** When there is a GPU to open, on the page's clock. */
  opensAt: number
  opening?: Promise<Gpu>
  gpu?: Gpu
  /** By source, the oldest first. */
  compilations: Map<string, Compilation>
}

interface Compilation {
  program: Promise<Program>
  /** How it ended, once it has. */
  outcome?: Program | ShaderFailure
}

export interface ShaderFailure {
  error: string
  /** When to try again, on the page's clock. */
  retryAt: number
}

let session: Session = { opensAt: 0, compilations: new Map() }
/** The sources of those that are never run again. */
const endless = new Set<string>()

/** The program of a WGSL source, compiled once. Rejects with a sentence for the author. */
export async function shaderProgram(source: unknown): Promise<Program> {
  if (typeof source !== "string") throw invalidInput(NO_SOURCE)
  return compilationOf(source).program
}

/** As `shaderProgram`, but at once: null while it compiles. */
export function shaderState(source: unknown): Program | ShaderFailure | null {
  if (typeof source !== "string") return { error: NO_SOURCE, retryAt: Infinity }
  return compilationOf(source).outcome ?? null
}

function compilationOf(source: string): Compilation {
  const { compilations } = session
  const known = compilations.get(source)
  const isDue = known?.outcome && "error" in known.outcome && performance.now() > known.outcome.retryAt
  if (known && !isDue) return known
  const program = endless.has(source) ? Promise.reject(invalidInput(ENDLESS)) : compileShader(source, openSession)
  const compilation: Compilation = { program }
  compilation.program.then(
    (program) => {
      compilation.outcome = program
    },
    (error: Error) => {
      const retryAt = error instanceof Retryable ? performance.now() + REOPEN_AFTER_MS : Infinity
      compilation.outcome = { error: error.message, retryAt }
    },
  )
  compilations.set(source, compilation)
  if (compilations.size > MAX_PROGRAMS) compilations.delete(compilations.keys().next().value!)
  return compilation
}

function openSession(): Promise<Gpu> {
  const opened = session
  opened.opening ??= openAt(opened.opensAt).then(
    (gpu) => {
      opened.gpu = gpu
      gpu.loss.then(() => {
        const culprit = heldUpBy()
        if (culprit) endless.add(culprit)
        session = { opensAt: performance.now() + COMES_BACK_MS, compilations: new Map() }
      })
      return gpu
    },
    (error) => {
      opened.opening = undefined
      throw error
    },
  )
  return opened.opening
}

async function openAt(time: number): Promise<Gpu> {
  const waitMs = time - performance.now()
  if (waitMs > 0) await new Promise((back) => setTimeout(back, waitMs))
  return openGpu()
}

/** Whether the device is the page's current one, and not one that went away. */
export function isCurrent(gpu: Gpu): boolean {
  return gpu === session.gpu
}
