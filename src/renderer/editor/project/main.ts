import type { WindowBridge } from "../../../preload/bridge"

/** What an open project needs of the main process. */
export type Main = Pick<WindowBridge, "invoke" | "on">
