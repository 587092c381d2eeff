/*
 * Answers three `app:` requests: one gathers the state of all targets along with what a person
 * needs to connect by hand, the other two connect or disconnect a single target. Nothing is kept
 * between calls, so each report looks at the machine anew.
 */
import { mcpUrl } from "../endpoint/address"
import { mcpTokenPath } from "../endpoint/token"
import { exists } from "../files/paths"
import { install, installed, uninstall } from "./integrations"
import type { Launch } from "./launch"
import { agentPrompt, manualSetup } from "./manual"
import { shimPath } from "./shim"
import { targets } from "./targets"

/** The agent programs on this machine, and their connections to the app. */
export function integrationHandlers({ launch, userData }: { launch: Launch; userData: string }) {
  return {
    "app:integrations": async () => {
      const states = Object.entries(await installed())
      // A target that is neither detected nor connected is missing from `installed` below but
      // stands as false in `detected`; one that is connected without being detected is in both, as
      // true and false.
      const known = states.filter(([, { detected, connected }]) => detected || connected)
      return {
        labels: Object.fromEntries(Object.entries(targets()).map(([name, { label }]) => [name, label])),
        installed: Object.fromEntries(known.map(([name, { connected }]) => [name, connected])),
        detected: Object.fromEntries(states.map(([name, { detected }]) => [name, detected])),
        mcpUrl: mcpUrl(),
        mcpTokenFile: mcpTokenPath(userData),
        shim: shimPath(),
        shimExists: await exists(shimPath()),
        manual: await manualSetup(),
        agentPrompt: agentPrompt(),
      }
    },
    "app:install-integration": (target: string) => install(target, launch),
    "app:uninstall-integration": (target: string) => uninstall(target),
  }
}
