/*
 * Mounts a welcome page into the element it is given. The heading shows at once, while the
 * paragraph waits for the answer to `app:info`, because the resource is undefined until then.
 */
import { createResource, Show } from "solid-js"
import { render } from "solid-js/web"
import { bridge } from "../host/bridge"

interface AppInfo {
  version: string
  mcpUrl: string
}

export function startEditor(root: HTMLElement): void {
  render(() => <Editor />, root)
}

function Editor() {
  const [info] = createResource(() => bridge.invoke("app:info") as Promise<AppInfo>)
  return (
    <main class="welcome">
      <h1>Pelmor</h1>
      <Show when={info()}>
        {(app) => (
          <p>
            Version {app().version}. Coding agents on this computer reach it at <code>{app().mcpUrl}</code>.
          </p>
        )}
      </Show>
    </main>
  )
}
