// Reads one tensor out of an ONNX file, which is a protobuf message, without the runtime: that keeps its own to itself.

const MODEL_GRAPH = 7
const GRAPH_INITIALIZER = 5
const TENSOR = { type: 2, name: 8, data: 9 }
const FLOAT16 = 10

/** The values of a tensor in half precision. */
export function readInitializer(onnx: Uint8Array, name: string): Float32Array {
  let graph: Uint8Array | undefined
  for (const { number, bytes } of fieldsOf(onnx)) if (number === MODEL_GRAPH && bytes) graph = bytes
  if (!graph) throw new Error("This ONNX file has no graph.")
  for (const { number, bytes } of fieldsOf(graph)) {
    if (number !== GRAPH_INITIALIZER || !bytes) continue
    const tensor = new Map<number, Field>()
    for (const field of fieldsOf(bytes)) tensor.set(field.number, field)
    if (new TextDecoder().decode(tensor.get(TENSOR.name)?.bytes) !== name) continue
    const data = tensor.get(TENSOR.data)?.bytes
    if (tensor.get(TENSOR.type)?.value === FLOAT16 && data) return halvesToFloats(data)
    throw new Error(`ONNX tensor ${name} is not raw float16, which is all this reader handles.`)
  }
  throw new Error(`This ONNX file has no initializer named ${name}.`)
}

interface Field {
  number: number
  /** Of a number. */
  value?: number
  /** Of a text, a message or raw data. */
  bytes?: Uint8Array
}

function* fieldsOf(message: Uint8Array): Generator<Field> {
  let at = 0
  /** Seven bits a byte, the lowest first. Sizes can be larger than what shifts of bits can hold. */
  const varint = () => {
    let value = 0
    for (let factor = 1; at < message.length; factor *= 128) {
      const byte = message[at++]!
      value += (byte % 128) * factor
      if (byte < 128) return value
    }
    throw new Error("The ONNX file ends in the middle of a varint.")
  }
  while (at < message.length) {
    const key = varint()
    const [type, number] = [key % 8, Math.floor(key / 8)]
    if (type === 0) yield { number, value: varint() }
    else if (type === 1) at += 8
    else if (type === 5) at += 4
    else if (type === 2) {
      const length = varint()
      if (at + length > message.length) throw new Error("The ONNX file ends in the middle of a field.")
      yield { number, bytes: message.subarray(at, at + length) }
      at += length
    } else throw new Error(`The ONNX file uses protobuf wire type ${type}, which this reader does not know.`)
  }
}

function halvesToFloats(data: Uint8Array): Float32Array {
  const view = new DataView(data.buffer, data.byteOffset, data.byteLength)
  return Float32Array.from({ length: data.length / 2 }, (_, i) => halfToFloat(view.getUint16(2 * i, true)))
}

export function halfToFloat(bits: number): number {
  const sign = bits & 0x8000 ? -1 : 1
  const exponent = (bits >> 10) & 31
  const fraction = bits & 1023
  if (exponent === 31) return fraction ? Number.NaN : sign * Number.POSITIVE_INFINITY
  if (exponent === 0) return sign * fraction * 2 ** -24
  return sign * (1 + fraction / 1024) * 2 ** (exponent - 15)
}
