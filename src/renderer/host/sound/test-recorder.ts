// Stands in the way to the speakers and hands over every sample that passes.

declare function registerProcessor(name: string, processor: new () => object): void
declare class AudioWorkletProcessor {
  readonly port: MessagePort
}

const SILENCE = new Float32Array(128)

class Recorder extends AudioWorkletProcessor {
  process([sides]: [Float32Array[]]): boolean {
    this.port.postMessage(sides.length > 0 ? sides : [SILENCE, SILENCE])
    return true
  }
}

registerProcessor("recorder", Recorder)
