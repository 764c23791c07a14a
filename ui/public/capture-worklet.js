/**
 * Runs beside the page's audio: hands on what the microphone (input 0) and a shared tab (input 1) give,
 * in blocks of one length.
 */
const BLOCK = 2048;
/** Of a call without any sound. */
const QUANTUM = 128;

class TarnCaptureProcessor extends AudioWorkletProcessor {
  #running = true;
  #me = new Float32Array(BLOCK);
  #them = new Float32Array(BLOCK);
  #filled = 0;

  constructor() {
    super();
    this.port.onmessage = ({ data }) => {
      if (data !== 'stop' || !this.#running) return;
      this.#running = false;
      this.#post(this.#me.slice(0, this.#filled), this.#them.slice(0, this.#filled), true);
    };
  }

  process([microphone = [], tab = []]) {
    if (!this.#running) return false;
    const frames = microphone[0]?.length ?? tab[0]?.length ?? QUANTUM;
    for (let frame = 0; frame < frames; frame++) {
      this.#me[this.#filled] = meanOf(microphone, frame);
      this.#them[this.#filled] = meanOf(tab, frame);
      if (++this.#filled < BLOCK) continue;
      this.#post(this.#me, this.#them);
      this.#me = new Float32Array(BLOCK);
      this.#them = new Float32Array(BLOCK);
      this.#filled = 0;
    }
    return true;
  }

  #post(me, them, final) {
    const block = final ? { me, them, final } : { me, them };
    this.port.postMessage(block, [me.buffer, them.buffer]);
  }
}

function meanOf(channels, frame) {
  let sum = 0;
  for (const channel of channels) sum += channel[frame];
  return channels.length === 0 ? 0 : sum / channels.length;
}

registerProcessor('tarn-capture', TarnCaptureProcessor);
