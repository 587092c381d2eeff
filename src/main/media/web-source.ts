import { Failure, invalidInput } from "../../shared/failure"
import { holdOnTheWeb } from "./ffmpeg"

// What a composition names on the web. Whoever wrote it may not be who opens it, and services of this machine and its
// network trust that person: so every address on the way is an https: one.

const MOST_STEPS = 8
const ASK_WITHIN_MS = 5000
/** Some lead to another address each time, and a clip would load anew with each build. */
const KEPT_MS = 600_000

const known = new Map<string, { end: Promise<string>; askedMs: number }>()

/** Where an address leads in the end. A player that is given this one need not be led on. */
export async function endOfAddress(address: string): Promise<string> {
  requireHttps(address)
  const last = known.get(address)
  if (last && performance.now() - last.askedMs < KEPT_MS) return last.end
  const end = ask(address)
  known.set(address, { end, askedMs: performance.now() })
  end.catch(() => known.delete(address))
  return end
}

async function ask(address: string): Promise<string> {
  await holdOnTheWeb()
  try {
    const signal = AbortSignal.timeout(ASK_WITHIN_MS)
    const answer = await fetchWeb(address, { headers: { range: "bytes=0-0" }, signal })
    await answer.body?.cancel()
    return answer.url
  } catch (error) {
    if (error instanceof Failure) throw error
    // Whoever loads it says that it can't be reached.
    return address
  }
}

/** Like fetch, but never led on to anything else than https:. */
export async function fetchWeb(address: string, init?: RequestInit): Promise<Response> {
  let at = address
  for (let step = 0; step < MOST_STEPS; step++) {
    requireHttps(at)
    const answer = await fetch(at, { ...init, redirect: "manual" })
    const next = answer.status >= 300 && answer.status < 400 ? answer.headers.get("location") : null
    if (next === null) return answer
    await answer.body?.cancel()
    at = new URL(next, at).href
  }
  throw invalidInput(`${address} leads from one address to the next without end.`)
}

function requireHttps(address: string): void {
  if (/^https:/i.test(address)) return
  throw invalidInput(
    `${address} is not loaded: media comes from https: addresses only. Use one, or download the file into the project.`,
  )
}
