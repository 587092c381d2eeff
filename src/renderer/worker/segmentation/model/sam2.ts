import { InferenceSession, Tensor, type TypedTensor } from "onnxruntime-web/webgpu"
import type { Backend, Prompt, SamFile, SamGraph } from "../../../../shared/worker/masks"
import { type Constants, readConstants } from "./constants"
import { halvedLogits } from "./halve"
import { readInitializer } from "./initializer"
import { MEMORY_CHANNELS, type Memory, MemoryBank } from "./memory"

const GRAPHS: readonly SamGraph[] = ["visionEncoder", "maskDecoder", "memoryEncoder", "memoryAttention", "pointerTpos"]

export interface SamFiles {
  /** The side of the square that the model sees. */
  imageSize: number
  files: Record<SamFile, { path: string; url: string }>
}

export interface SegmentResult {
  /** A square of cells, row by row: above 0 is inside. */
  logits: Float32Array
  /** Above 0 the object is there. */
  score: number
  /** How well the model thinks that the mask fits, from 0 to 1. */
  iou: number
}

/** What the encoder makes of a frame. */
type Encoded = Record<"feats0" | "feats1" | "feats2" | "feats2_no_mem", Tensor>
type Sessions = Record<SamGraph, InferenceSession>

const FEATURE_CHANNELS = 256
const DECODER_SIDE = 256

/** Tracked frames with a worse mask are shown and not remembered. */
const REMEMBER_IOU = 0.25
/** Worse masks aren't shown either. */
const SHOW_IOU = 0.15
const HIDDEN_LOGIT = -10

/** What stands for the prompts of a frame that has none. */
const NO_PROMPT: Prompt = { x: 0, y: 0, label: -1 }

/**
 * SAM 2.1: finds an object by a few points on one frame, and again on the frames after it by what it remembers. Frames are
 * RGBA, stretched to the model's square. One call has to end before the next.
 */
export class Sam2 {
  readonly #bank = new MemoryBank()
  #held: Encoded | undefined
  #slotPositions: Float32Array[] | undefined

  private constructor(
    private readonly side: number,
    private readonly constants: Constants,
    private readonly sessions: Sessions,
    /** Where each of the encoder's features is in the frame. */
    private readonly places: Float32Array,
  ) {}

  static async load({ imageSize, files }: SamFiles, backend: Backend): Promise<Sam2> {
    const { path, url } = files.constants
    const constants = readConstants(new TextDecoder().decode(await read(path, url)), path, imageSize)
    const sessions: Partial<Sessions> = {}
    let places = new Float32Array()
    for (const graph of GRAPHS) {
      const bytes = await read(files[graph].path, files[graph].url)
      const isEncoder = graph === "visionEncoder"
      sessions[graph] = await InferenceSession.create(bytes, {
        executionProviders: [backend],
        // Optimised, the encoder computes wrong features on a graphics card.
        graphOptimizationLevel: isEncoder && backend === "webgpu" ? "disabled" : "all",
      })
      if (isEncoder) places = byPlace(readInitializer(bytes, "pos_embed"))
    }
    return new Sam2(imageSize, constants, sessions as Sessions, places)
  }

  /** Finds the object that the prompts show, for `track` to follow. `index` counts the frames of the span. */
  async seed(rgba: Uint8Array, prompts: readonly Prompt[], index: number): Promise<SegmentResult> {
    const encoded = await this.#encode(rgba)
    const decoded = await this.#decode(encoded, encoded.feats2_no_mem, prompts)
    this.#bank.seed(await this.#remember(index, encoded, decoded, true))
    return decoded.result
  }

  /** Finds an object on one frame, and remembers nothing of it. Without a frame it is the last one again, at little cost. */
  async preview(prompts: readonly Prompt[], rgba?: Uint8Array): Promise<SegmentResult> {
    if (rgba) this.#held = await this.#encode(rgba)
    return (await this.#decode(this.#held!, this.#held!.feats2_no_mem, prompts)).result
  }

  /** Finds the object again. */
  async track(rgba: Uint8Array, index: number, total: number): Promise<SegmentResult> {
    if (this.#bank.isEmpty) throw new Error("Seed a frame before tracking.")
    const encoded = await this.#encode(rgba)
    const decoded = await this.#decode(encoded, await this.#recall(encoded, index, total), [NO_PROMPT])
    const { logits, score, iou } = decoded.result
    if (score > 0 && iou >= REMEMBER_IOU) this.#bank.remember(await this.#remember(index, encoded, decoded, false))
    if (iou < SHOW_IOU) logits.fill(HIDDEN_LOGIT)
    return decoded.result
  }

  /** Forgets the tracked frames, to go the other way from the one with the prompts. */
  rewind(): void {
    this.#bank.rewind()
  }

  /** Lets go of the frame that was last previewed. */
  release(): void {
    this.#held = undefined
  }

  async #encode(rgba: Uint8Array): Promise<Encoded> {
    const { mean, std } = this.constants
    const pixels = this.side ** 2
    const planes = new Float32Array(3 * pixels)
    for (let channel = 0; channel < 3; channel++) {
      const [scale, offset] = [1 / (255 * std[channel]!), mean[channel]! / std[channel]!]
      for (let pixel = 0; pixel < pixels; pixel++) {
        planes[channel * pixels + pixel] = rgba[4 * pixel + channel]! * scale - offset
      }
    }
    const pixel_values = new Tensor(planes, [1, 3, this.side, this.side])
    return (await this.sessions.visionEncoder.run({ pixel_values })) as Encoded
  }

  async #decode({ feats0, feats1 }: Encoded, feats2_cond: Tensor, prompts: readonly Prompt[]): Promise<Decoded> {
    const points = Float32Array.from(prompts.flatMap(({ x, y }) => [x * this.side, y * this.side]))
    const labels = Int32Array.from(prompts, ({ label }) => label)
    const found = await this.sessions.maskDecoder.run({
      ...{ feats0, feats1, feats2_cond },
      input_points: new Tensor(points, [1, 1, prompts.length, 2]),
      input_labels: new Tensor(labels, [1, 1, prompts.length]),
    })
    const [score, iou] = [floats(found.object_score_logits)[0]!, floats(found.iou)[0]!]
    return {
      result: { logits: this.#atGrid(floats(found.low_res_mask)), score, iou },
      mask: found.high_res_mask!,
      pointer: floats(found.object_pointer).slice(),
    }
  }

  /** The decoder's mask has one size, whatever the frame's: a smaller model's is an enlargement. */
  #atGrid(mask: Float32Array): Float32Array {
    const side = this.side / 4
    if (side === DECODER_SIDE) return mask.slice()
    if (side === DECODER_SIDE / 2) return halvedLogits(mask, side)
    const wanted = `${side}×${side} mask from its ${DECODER_SIDE}×${DECODER_SIDE} decoder output`
    throw new Error(`SAM cannot produce a ${wanted}.`)
  }

  async #remember(index: number, { feats2 }: Encoded, decoded: Decoded, isPrompted: boolean): Promise<Memory> {
    const { memory_tokens, memory_pos } = await this.sessions.memoryEncoder.run({
      feats2,
      high_res_mask: decoded.mask,
      object_score_logits: new Tensor(Float32Array.of(decoded.result.score), [1, 1]),
      binarize: new Tensor(Float32Array.of(isPrompted ? 1 : 0), []),
    })
    // They are the same for every frame.
    this.#slotPositions ??= this.constants.temporal.map((vector) =>
      floats(memory_pos).map((value, i) => value + vector[i % MEMORY_CHANNELS]!),
    )
    return { index, tokens: floats(memory_tokens).slice(), pointer: decoded.pointer }
  }

  /** The frame's features in the light of what is remembered. */
  async #recall({ feats2 }: Encoded, index: number, total: number): Promise<Tensor> {
    const distances = this.#bank.distances(index, total)
    const { pointer_pos } = await this.sessions.pointerTpos.run({
      normalized_diffs: new Tensor(distances, [distances.length]),
    })
    const { memory, positions, count } = this.#bank.rows(this.#slotPositions!, floats(pointer_pos))
    const tokens = this.places.length / FEATURE_CHANNELS
    const { conditioned_feats } = await this.sessions.memoryAttention.run({
      current_vision_features: new Tensor(byPlace(floats(feats2)), [tokens, 1, FEATURE_CHANNELS]),
      current_vision_position_embeddings: new Tensor(this.places, [tokens, 1, FEATURE_CHANNELS]),
      memory: new Tensor(memory, [count, 1, MEMORY_CHANNELS]),
      memory_pos: new Tensor(positions, [count, 1, MEMORY_CHANNELS]),
    })
    return conditioned_feats!
  }
}

interface Decoded {
  result: SegmentResult
  mask: Tensor
  pointer: Float32Array
}

async function read(path: string, url: string): Promise<Uint8Array> {
  const answer = await fetch(url)
  if (!answer.ok) throw new Error(`Could not read ${path}: HTTP ${answer.status}.`)
  return new Uint8Array(await answer.arrayBuffer())
}

const floats = (tensor: Tensor | undefined) => (tensor as TypedTensor<"float32">).data

/** The features of a place one after the other, in place of all places' first ones, then all second ones. */
function byPlace(byChannel: Float32Array): Float32Array<ArrayBuffer> {
  const places = byChannel.length / FEATURE_CHANNELS
  const turned = new Float32Array(byChannel.length)
  for (let channel = 0; channel < FEATURE_CHANNELS; channel++) {
    for (let place = 0; place < places; place++) {
      turned[place * FEATURE_CHANNELS + channel] = byChannel[channel * places + place]!
    }
  }
  return turned
}
