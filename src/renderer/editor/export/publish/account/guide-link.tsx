import { createResource, type JSX, Show } from "solid-js"
import { bridge } from "../../../../host/bridge"
import { Button } from "../../../ui/buttons/button"
import { attempt } from "../../../ui/toast"
import { guidePage } from "./guide-page"

/** The makers' site, where the publishing guide is; a copy that was built without one leads nowhere. */
export const makersSite = () => createResource(() => bridge.invoke("publish:site").catch(() => null))[0]

/** Leads to the section of the publishing guide that helps. */
export function GuideLink(props: { section?: string; children: JSX.Element }) {
  const site = makersSite()
  return (
    <Show when={site.latest}>
      {(site) => <PageLink to={guidePage(site(), props.section)}>{props.children}</PageLink>}
    </Show>
  )
}

export const PageLink = (props: { to: string; tip?: string; children: JSX.Element }) => (
  <Button kind="link" tip={props.tip} onClick={() => attempt(() => bridge.invoke("app:open-external", props.to))}>
    {props.children}
  </Button>
)
