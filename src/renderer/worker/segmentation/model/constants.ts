// What a model's file of constants says of it.

import { MEMORY_CHANNELS, MEMORY_SLOTS } from "./memory"

export interface Constants {
  /** Of red, green and blue, for frames to come as the model knows them. */
  mean: number[]
  std: number[]
  /** Tells for each slot of the memory how long ago it was. */
  temporal: Float32Array[]
}

export function readConstants(text: string, path: string, imageSize: number): Constants {
  const constants = JSON.parse(text)
  if (constants.image_size !== imageSize || constants.memory_frames !== MEMORY_SLOTS) {
    const found = `image size ${constants.image_size} with ${constants.memory_frames} memory frames`
    throw new Error(`${path} describes ${found}; expected ${imageSize} and ${MEMORY_SLOTS}.`)
  }
  const nested = constants.memory_temporal_positional_encoding
  const values: number[] = Array.isArray(nested) ? nested.flat(Number.POSITIVE_INFINITY) : []
  const expected = MEMORY_SLOTS * MEMORY_CHANNELS
  if (values.length !== expected) {
    throw new Error(`${path} has ${values.length} temporal encoding values; expected ${expected}.`)
  }
  const vector = (slot: number) => Float32Array.from(values.slice(slot * MEMORY_CHANNELS, (slot + 1) * MEMORY_CHANNELS))
  return {
    mean: constants.image_mean,
    std: constants.image_std,
    temporal: Array.from({ length: MEMORY_SLOTS }, (_, slot) => vector(slot)),
  }
}
