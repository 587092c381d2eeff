// The page's compiled shaders. They belong to its one GPU device, and go with it when it is lost.

import { NO_SOURCE } from "../../../runtime/shader/reflect"
import { invalidInput } from "../../../shared/failure"
import { compileShader, type Program } from "./compile"
import { type Gpu, openGpu, Retryable } from "./gpu"

const REOPEN_AFTER_MS = 10_000
/** Also the most shaders that one frame can use. */
const MAX_PROGRAMS = 256

interface Session {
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

let session: Session = { compilations: new Map() }
let loss: string | undefined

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
  const compilation: Compilation = { program: compileShader(source, openSession) }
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
  opened.opening ??= openGpu().then(
    (gpu) => {
      opened.gpu = gpu
      gpu.device.lost.then(({ message, reason }) => {
        if (session !== opened) return
        forgetPrograms()
        loss = `the GPU device was lost (${message || reason || "no reason given"})`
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

/** Whether the device is the page's current one, and not one that went away. */
export function isCurrent(gpu: Gpu): boolean {
  return gpu === session.gpu
}

/** Why the last device went away, for the first who asks. */
export function takeLoss(): string | undefined {
  const reason = loss
  loss = undefined
  return reason
}

function forgetPrograms(): void {
  session = { compilations: new Map() }
}
