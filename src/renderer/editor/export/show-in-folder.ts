import type { Main } from "../project/main"
import { attempt } from "../ui/toast"

/** Has the system's file manager show a file. */
export const showInFolder = (main: Main, path: string) => attempt(() => main.invoke("app:show-item", path))
