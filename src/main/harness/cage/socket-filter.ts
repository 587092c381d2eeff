// Without a network of its own, Unix sockets lead out of a cage: to the desktop, where a program types into other windows, to the session's services
// and to key agents. Hiding their files is not enough, since some have none. So the kernel refuses to make new ones, by a
// filter in its own language; pairs of connected sockets, which programs use among themselves, still work.

const [LOAD, EQUALS, AT_LEAST, RETURN] = [0x20, 0x15, 0x35, 0x06]
const [ALLOW, KILL, NOT_PERMITTED, NOT_THERE] = [0x7fff0000, 0x80000000, 0x00050001, 0x00050026]
/** Where the kernel puts the call's number, the processor's kind and the first argument. */
const [CALL, KIND, ARGUMENT] = [0, 4, 16]
const UNIX = 1
/** io_uring opens sockets of its own, past this filter. */
const URING_SETUP = 425
/** Calls from here on are a second set with other numbers, on one kind of processor. */
const X32 = 0x40000000

const PROCESSORS: Partial<Record<NodeJS.Architecture, { kind: number; socket: number }>> = {
  x64: { kind: 0xc000003e, socket: 41 },
  arm64: { kind: 0xc00000b7, socket: 198 },
}

/** The filter as `bwrap --seccomp` reads it; none for a processor whose calls are not known. */
export function socketFilter(arch: NodeJS.Architecture = process.arch): Buffer | undefined {
  const processor = PROCESSORS[arch]
  if (!processor) return undefined
  /** Each with how many steps to pass over when it holds, and when it doesn't. */
  const steps = [
    [LOAD, 0, 0, KIND],
    [EQUALS, 1, 0, processor.kind],
    [RETURN, 0, 0, KILL],
    [LOAD, 0, 0, CALL],
    [AT_LEAST, 0, 1, X32],
    [RETURN, 0, 0, NOT_PERMITTED],
    [EQUALS, 0, 1, URING_SETUP],
    [RETURN, 0, 0, NOT_THERE],
    [EQUALS, 0, 3, processor.socket],
    [LOAD, 0, 0, ARGUMENT],
    [EQUALS, 0, 1, UNIX],
    [RETURN, 0, 0, NOT_PERMITTED],
    [RETURN, 0, 0, ALLOW],
  ] as const
  const filter = Buffer.alloc(steps.length * 8)
  for (const [index, [code, ifSo, ifNot, value]] of steps.entries()) {
    filter.writeUInt16LE(code, index * 8)
    filter.writeUInt8(ifSo, index * 8 + 2)
    filter.writeUInt8(ifNot, index * 8 + 3)
    filter.writeUInt32LE(value, index * 8 + 4)
  }
  return filter
}
