/*
 * Shows the version, the legal pages and the third-party notices. The version and the site come
 * from one answer of the main process, and the buttons that lead to the site are there only once
 * it is known. The notices open through a command, so they need no site.
 */
import { For, Show } from "solid-js"
import { bridge } from "../../../host/bridge"
import { run } from "../../commands/command"
import { Setting, SettingControls } from "../../commands/settings/setting"
import { Button } from "../../ui/buttons/button"
import { attempt } from "../../ui/toast"
import { createAnswer } from "../answer"

/** Pages of the makers' site, by what leads there. */
const TERMS = { "License Agreement": "license", "Terms of Service": "terms", "Privacy Policy": "privacy" }

/** What this copy of Pelmor is. One that was built without its makers' site leads to no page of it. */
export function AboutSettings() {
  const [info] = createAnswer(() => bridge.invoke("app:info"))
  // Undefined before the answer, after a failed one, and in a build without a site. All three hide
  // the links in the same way.
  const site = () => info.latest?.site
  // Called from buttons that exist only while there is a site, so the address never starts with
  // "undefined". The page "terms" is added after a slash.
  const open = (page: string) => attempt(() => bridge.invoke("app:open-external", `${site()}/${page}`))
  return (
    <>
      <Setting title="Version" words="docs guide help manual tools">
        <p>
          Pelmor {info.latest?.version}.{" "}
          <Show when={site()}>
            <Button kind="link" onClick={() => open("guide")}>
              Open the User Guide
            </Button>
          </Show>
        </p>
      </Setting>
      <Setting title="Legal" words="license eula terms privacy notices open source third party copyright">
        <p>
          Pelmor is proprietary software of its makers.{" "}
          <Show when={site()}>Using it means you accept the license and terms below.</Show>
        </p>
        <SettingControls>
          <Show when={site()}>
            <For each={Object.entries(TERMS)}>
              {([title, page]) => <Button onClick={() => open(page)}>{title}</Button>}
            </For>
          </Show>
          <Button onClick={() => run("help.notices")}>Third-Party Notices</Button>
        </SettingControls>
      </Setting>
    </>
  )
}
