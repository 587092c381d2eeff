import { install, installed, uninstall } from "../main/integrations/integrations"
import { selfLaunch } from "../main/integrations/launch"
import { targets } from "../main/integrations/targets"
import { invalidInput } from "../shared/failure"
import { dist } from "./running-app"

export const connect = (args: string[]) => forTargets(args, (name) => install(name, selfLaunch(dist)))

export const disconnect = (args: string[]) => forTargets(args, uninstall)

/** Does it for the named agent program, or for all that are on this machine; gives whether all went well. */
async function forTargets(args: string[], act: (name: string) => Promise<string>): Promise<boolean> {
  if (args.includes("--http")) {
    console.error(
      "pelmor: --http is gone. The HTTP endpoint needs a key, which would then sit in the agent's config. " +
        "Registering the stdio bridge instead; it sends the key itself.",
    )
  }
  const names = await targetsNamed(args.find((arg) => !arg.startsWith("--")) ?? "all")
  if (names.length === 0) {
    const known = Object.values(targets()).map(({ label }) => label)
    console.log(
      `No agent program was found on this machine, so nothing was changed. Pelmor looks for ${known.join(", ")}. ` +
        `One that isn't set up yet is connected by its name: pelmor install ${Object.keys(targets()).join(" | ")}`,
    )
  }
  let isWell = true
  for (const name of names) {
    try {
      console.log(await act(name))
    } catch (error) {
      console.log(`${name}: failed — ${(error as Error).message}`)
      isWell = false
    }
  }
  return isWell
}

async function targetsNamed(name: string): Promise<string[]> {
  const all = Object.keys(targets())
  if (all.includes(name)) return [name]
  if (name !== "all") throw invalidInput(`Unknown target ${name}; one of ${all.join(", ")}, all`)
  const states = await installed()
  return all.filter((target) => states[target]!.detected)
}
