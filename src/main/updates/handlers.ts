import type { Updates } from "./updates"

export function updateHandlers({ updates }: { updates: Updates }) {
  return {
    "updates:state": () => updates.state(),
    "updates:check": () => updates.check(),
    "updates:download": () => updates.download(),
    "updates:install": () => updates.install(),
    "updates:dismiss": () => updates.dismiss(),
    "updates:set-auto": (isOn: boolean) => updates.setAuto(isOn === true),
  }
}
