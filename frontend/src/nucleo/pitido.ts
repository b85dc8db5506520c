let audio: AudioContext | undefined;

/** Low and long, unlike a reader's own beep: whoever scans is looking at the goods, not at the screen. */
export function pitarFalla(): void {
  audio ??= new AudioContext();
  const tono = new OscillatorNode(audio, { type: 'square', frequency: 220 });
  tono.connect(new GainNode(audio, { gain: 0.1 })).connect(audio.destination);
  tono.start();
  tono.stop(audio.currentTime + 0.35);
}
