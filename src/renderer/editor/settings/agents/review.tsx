/*
 * Lets a person turn the automatic review on or off and choose which agent does it. The settings
 * are asked from the main process, and a change is shown first, then sent, then replaced by what
 * the main process answers.
 */
import type { ReviewSettings } from "../../../../shared/chat/chat"
import { bridge } from "../../../host/bridge"
import { Setting, SettingControls } from "../../commands/settings/setting"
import { Checkbox } from "../../ui/fields/checkbox"
import { Select, type SelectOption } from "../../ui/menu/select"
import { attempt } from "../../ui/toast"
import { createAnswer } from "../answer"

const REVIEWERS: readonly SelectOption<ReviewSettings["harness"]>[] = [
  { value: "auto", label: "The chat's agent, else any ready one" },
  { value: "claude", label: "Claude Code" },
  { value: "opencode", label: "OpenCode" },
  { value: "codex", label: "Codex" },
]

export function ReviewSetting() {
  const [settings, { mutate }] = createAnswer(() => bridge.invoke("chat:review-settings"))
  // Shown until the answer is there. Both controls are disabled meanwhile, so these values can't
  // be sent as somebody's choice.
  const shown = (): ReviewSettings => settings.latest ?? { auto: true, harness: "auto" }

  // Sends the changed field alone, such as { auto: false }, while the page shows it merged into
  // the rest. If the attempt fails, the settings from before the change are shown again.
  async function change(changed: Partial<ReviewSettings>): Promise<void> {
    const before = shown()
    mutate({ ...before, ...changed })
    const isKept = await attempt(async () => mutate(await bridge.invoke("chat:set-review-settings", changed)))
    if (!isKept) mutate(before)
  }

  return (
    <Setting title="Review After Edits" words="review check quality feedback reviewer second opinion auto chat">
      <p>
        After the agent in a chat edits a project, a second agent that has not seen the chat renders the scene and looks
        for problems. Its findings appear in the chat and go back to the agent to fix, once. It uses your agent account,
        and takes a few minutes.
      </p>
      <SettingControls>
        <Checkbox checked={shown().auto} disabled={!settings.latest} onChange={(auto) => change({ auto })}>
          Review each edit automatically
        </Checkbox>
        <Select
          title="Reviewer"
          value={shown().harness}
          options={REVIEWERS}
          disabled={!settings.latest}
          onChange={(harness) => change({ harness })}
        />
      </SettingControls>
    </Setting>
  )
}
