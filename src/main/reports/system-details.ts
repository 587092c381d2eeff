import { arch, cpus, release, totalmem, type } from "node:os"
import type { HarnessInfo } from "../../shared/chat/harness-info"
import { within } from "../../shared/within"
import type { Drawing } from "../../shell/shell"

const DRAWING_WITHIN_MS = 3000

interface Machine {
  /** The app's own version. */
  version: string
  harnesses: readonly Pick<HarnessInfo, "label" | "status" | "version">[]
  /** What draws the windows. */
  drawing: () => Promise<Drawing>
}

/** What a developer has to know of a machine, as rows of a name and a value. */
export async function systemDetails({ version, harnesses, drawing }: Machine): Promise<[string, string][]> {
  const drawn = await within(DRAWING_WITHIN_MS, drawing(), () => new Error("timed out")).catch((error: Error) => error)
  const processors = cpus()
  return [
    ["Pelmor", version],
    ["OS", `${type()} ${release()} ${arch()}`],
    drawn instanceof Error
      ? ["Node.js", process.versions.node]
      : ["Browser", `${drawn.browser} (V8 ${drawn.scripts}, Node.js ${process.versions.node})`],
    ["CPU", `${processors[0]?.model.trim() ?? "unknown"} x ${processors.length}`],
    ["Memory", `${Math.round(totalmem() / 1024 ** 3)} GB`],
    ["GPU", drawn instanceof Error ? `unknown (${drawn.message})` : graphicsCards(drawn)],
    ["GPU features off", drawn instanceof Error ? "unknown" : featuresOff(drawn)],
    ["Locale", Intl.DateTimeFormat().resolvedOptions().locale],
    ["Agents", agentPrograms(harnesses)],
  ]
}

function graphicsCards({ cards, renderer }: Drawing): string {
  const named = cards.filter(({ vendor, device }) => vendor || device)
  const texts = named.map(({ vendor, device, driver }) => {
    return `${vendor} ${device}`.trim() + (driver ? ` (driver ${driver})` : "")
  })
  return texts.join(", ") || renderer || "unknown"
}

function featuresOff({ features }: Drawing): string {
  const off = Object.entries(features).filter(([, status]) => !status.startsWith("enabled"))
  return off.map(([feature, status]) => `${feature}: ${status}`).join("; ") || "none"
}

function agentPrograms(harnesses: Machine["harnesses"]): string {
  const found = harnesses.filter(({ status }) => status !== "not-installed")
  const texts = found.map(({ label, version, status }) => {
    return `${label}${version ? ` ${version}` : ""} (${status === "checking" ? "found" : status})`
  })
  return texts.join(", ") || "none found"
}
