/** Enough for the first second of any usual format. */
const HEAD_BYTES = 65_536;
/** Encoders add less; more silence than that belongs to the music. */
const MAXIMUM_MS = 60;
const SAMPLE_RATE = 48_000;
/** Of the loudest sample nearby: the run-up holds an echo of what follows it. */
const AUDIBLE_SHARE = 0.05;

/** WebM files of Opus count the run-up of the encoder, which is not played, into their duration. */
const WEBM_EXCESS_MS = 9;
const WEBM_MARK = 0x1a45dfa3;

/** How the sound of a medium lies within its stated duration. */
export interface MediumEdges {
  /** Encoders need a run-up, which most formats play as silence. */
  readonly silentStartMs: number;
  readonly emptyEndMs: number;
}

export const noEdges: MediumEdges = { silentStartMs: 0, emptyEndMs: 0 };

/** Looks at the first bytes only. What can't be told from them counts as sound from end to end. */
export async function findMediumEdges(url: string): Promise<MediumEdges> {
  try {
    const head = await firstBytes(url);
    const isWebm = new DataView(head).getUint32(0) === WEBM_MARK;
    return { silentStartMs: await silentStartMs(head), emptyEndMs: isWebm ? WEBM_EXCESS_MS : 0 };
  } catch {
    // Playlists, live streams and files with their index at the end.
    return noEdges;
  }
}

async function silentStartMs(head: ArrayBuffer): Promise<number> {
  const sound = await new OfflineAudioContext(1, 1, SAMPLE_RATE).decodeAudioData(head);
  const starts = Array.from({ length: sound.numberOfChannels }, (_, channel) =>
    firstAudible(sound.getChannelData(channel).subarray(0, (2 * MAXIMUM_MS * SAMPLE_RATE) / 1000)),
  );
  return Math.min((Math.min(...starts) / SAMPLE_RATE) * 1000, MAXIMUM_MS);
}

function firstAudible(samples: Float32Array): number {
  const loudest = samples.reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0);
  const first = samples.findIndex((sample) => Math.abs(sample) > AUDIBLE_SHARE * loudest);
  return first < 0 ? samples.length : first;
}

/** Some servers send everything, whatever they are asked for. */
async function firstBytes(url: string): Promise<ArrayBuffer> {
  const cancellation = new AbortController();
  const response = await fetch(url, {
    headers: { range: `bytes=0-${HEAD_BYTES - 1}` },
    signal: cancellation.signal,
  });
  const head = new Uint8Array(HEAD_BYTES);
  let length = 0;
  const reader = response.body?.getReader();
  while (reader && length < HEAD_BYTES) {
    const { done, value } = await reader.read();
    if (done) break;
    const part = value.subarray(0, HEAD_BYTES - length);
    head.set(part, length);
    length += part.length;
  }
  cancellation.abort();
  return head.slice(0, length).buffer;
}
