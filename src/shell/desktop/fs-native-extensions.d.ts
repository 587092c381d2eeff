declare module "fs-native-extensions" {
  /** Locks an open file for this process, unless another one holds it. */
  export function tryLock(file: number): boolean

  /** Exchanges what two paths name, at once except on Windows. */
  export function swapSync(from: string, to: string): void
}
