// What Pelmor asks of the desktop it runs on. Nothing outside this folder knows how a window comes to be shown:
// every address here is the product's own (the packaged page's file address, a scheme's, `data:`, `about:blank`).

export interface Shell {
  /** Names what the app runs on, for the log. */
  readonly description: string
  readonly windows: Windows
  readonly calls: Calls
  readonly schemes: Schemes
  readonly dialogs: Dialogs
  readonly system: System
  readonly secrets: SecretStore
  readonly instance: Instance
  /** Fails with one sentence for the user where the desktop lacks what windows need. */
  start(): Promise<void>
  /** Closes every window and ends what the shell started. */
  stop(): Promise<void>
}

export interface Windows {
  /** Has the browser start with a visible window, which the next one that opens takes. Resolves when it is starting. */
  prepare(look: WindowLook): Promise<void>
  open(options: WindowOptions): AppWindow
  /** Tells of every page that a window will show, before it loads anything. */
  onPage(listener: (page: Page) => void): void
  /** Tells when a window has closed, and how many visible ones are left. */
  onClosed(listener: (visibleLeft: number) => void): void
  /** The only permissions that the app's pages are granted. */
  permit(permissions: readonly string[]): void
  /** Tells what draws the windows; it fails while none is open. */
  drawing(): Promise<Drawing>
}

export interface Drawing {
  /** The program and its version. */
  browser: string
  /** The version of what runs the pages' scripts. */
  scripts: string
  cards: { vendor: string; device: string; driver: string }[]
  /** What draws in the end; some systems name the graphics card only there. */
  renderer: string
  /** Each kind of drawing, with "enabled…" or why it is off. */
  features: Record<string, string>
}

/** How a window looks until its page has drawn. */
export interface WindowLook {
  title: string
  width: number
  height: number
  background?: string
}

export interface WindowOptions extends WindowLook {
  /** What the window shows. */
  address: string
  minWidth?: number
  minHeight?: number
  /** A hidden window draws at full rate and never appears on a display. */
  hidden?: boolean
  /** A document window gets neither the bridge nor scripts. */
  document?: boolean
}

export interface AppWindow {
  readonly page: Page
  readonly isClosed: boolean
  readonly isVisible: boolean
  /** Brings the window to the front. */
  focus(): void
  toggleFullScreen(): void
  close(): void
}

export interface Page {
  /** The address that the main frame shows. */
  readonly address: string
  readonly isLoaded: boolean
  /** True once the page is closed, and from the end of its process until someone reloads it. */
  readonly isGone: boolean
  send(channel: string, ...values: unknown[]): void
  /** Ends the page's process, also one that hears nothing any more. That is a crash to all who listen. */
  end(): void
  /** Starts anew what draws the windows of its browser, also where a drawing has no end. Pages draw on by themselves. */
  restartGraphics(): void
  /** Has its browser let go of the pictures that it keeps in case they are shown again. */
  freeMemory(): void
  capture(): Promise<Screenshot>
  /** Each frame's every navigation runs only if all guards answer true. */
  guard(allows: (navigation: Navigation) => boolean): void
  /** Gives the operation that removes the listener. */
  on<E extends keyof PageEvents>(event: E, listener: (detail: PageEvents[E]) => void): () => void
}

export interface PageEvents {
  /** The main frame begins to load an address, a reload included. */
  navigating: { address: string }
  loaded: undefined
  console: ConsoleLine
  /** The page's process ended. Only a reload in the window brings it back. */
  crashed: { reason: string; exitCode: number }
  closed: undefined
}

export interface Navigation {
  address: string
  isMainFrame: boolean
}

export interface ConsoleLine {
  level: string
  message: string
  script?: string
  line?: number
}

export interface Screenshot {
  png: Uint8Array
  width: number
  height: number
}

/**
 * Values travel as structured copies: absent values, infinities, byte arrays, maps and dates survive. A byte array that
 * goes to a page is read while it leaves, so nobody writes into it afterwards.
 */
export interface Calls {
  /** Answers a channel that pages invoke; one handler a channel. */
  handle(channel: string, answer: (caller: Caller, ...values: never[]) => unknown): void
  /** Hears a one-way message; gives the operation that stops listening. */
  listen(channel: string, hear: (caller: Caller, ...values: never[]) => void): () => void
  /** Takes back a whole array that came with a call and that nobody reads any more: later ones land in its memory. */
  release(bytes: Uint8Array): void
}

export interface Caller {
  page: Page
  isMainFrame: boolean
  /** The address of the frame that calls. */
  address: string
}

export interface Schemes {
  serve(scheme: string, answer: (request: SchemeRequest) => Promise<SchemeAnswer>): void
}

export interface SchemeRequest {
  address: string
  method: string
  headers: Record<string, string>
  /** Ends when the page no longer wants the answer. */
  signal: AbortSignal
}

export interface SchemeAnswer {
  status: number
  headers: Record<string, string>
  body: string | Uint8Array | AsyncIterable<Uint8Array> | null
}

export interface Dialogs {
  /** Gives the chosen paths, none when cancelled. */
  open(options: OpenDialog): Promise<string[]>
  /** Gives the chosen path, or none when cancelled. */
  save(options: SaveDialog): Promise<string | undefined>
  /** Says what the app has no window for. It stays when the app ends. */
  tell(text: string): void
}

export interface OpenDialog {
  pick: "file" | "files" | "folder"
  /** The name of the window, which also stands for the folder that it was left in. */
  title: string
  /** A sentence that explains the choice, where the system's dialog has room for one. */
  message?: string
  button?: string
  startIn?: string
  filters?: FileFilter[]
}

export interface SaveDialog {
  title?: string
  button?: string
  /** The proposed file, as an absolute path. */
  path?: string
  filters?: FileFilter[]
}

export interface FileFilter {
  name: string
  extensions: string[]
}

export interface System {
  openAddress(address: string): Promise<void>
  /** Opens a folder; gives the system's error text, empty when it opened. */
  openPath(path: string): Promise<string>
  /** Shows a file in the system's file manager. */
  reveal(path: string): Promise<void>
  trash(path: string): Promise<void>
  /** The proxy that the system's settings name; none where they name none, or can't be read. */
  proxy(): Promise<SystemProxy | undefined>
}

/** Addresses such as `http://user:password@proxy.lan:3128`. */
export interface SystemProxy {
  http?: string
  https?: string
  /** For whatever has none of its own. */
  all?: string
  /** Hosts that are reached without it; one that begins with a dot stands for all below it. */
  direct: string[]
}

/** The operating system's own store of secrets. */
export interface SecretStore {
  isAvailable(): boolean
  seal(text: string): Uint8Array
  open(sealed: Uint8Array): string
}

/** One running copy for each profile folder. */
export interface Instance {
  /** True when this process now holds the lock; a refused request hands this launch's arguments to the running copy. */
  lock(): Promise<boolean>
  /** Leaves the profile to the next copy, just before this one ends. */
  unlock(): void
  onSecondLaunch(listener: (args: string[]) => void): void
}
