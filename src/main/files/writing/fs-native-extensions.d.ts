declare module "fs-native-extensions" {
  /** Exchanges what two paths name, at once except on Windows. */
  export function swapSync(from: string, to: string): void
}
