import type { Main } from "../project/main"

/** Has the system's file manager show a file. What the app may not open stays where it is, without a word. */
export const showInFolder = (main: Main, path: string): void => void main.invoke("app:show-item", path).catch(() => {})
