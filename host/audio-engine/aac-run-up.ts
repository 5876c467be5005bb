import { once } from 'node:events';
import { get, type IncomingMessage } from 'node:http';

/** The description of a fragmented file stands at its start, and is short. */
const HEAD_BYTES = 4096;
const FRAME_SAMPLES = 1024;

/**
 * AAC begins with a frame of silence, the encoder's run-up. A plain MP4 file tells players to leave it out; most
 * fragmented ones don't. Answers how long it lasts in those, and 0 for anything else.
 */
export async function findRunUpMs(url: string): Promise<number> {
  try {
    return runUpMs(await firstBytes(url));
  } catch {
    // What is wrong with the medium shows when it is played.
    return 0;
  }
}

function runUpMs(head: Buffer): number {
  const [aac, fragments, edits] = ['mp4a', 'mvex', 'elst'].map((box) => contentOf(box, head));
  if (!aac || !fragments || (edits && firstPlayedSample(edits) > 0)) return 0;
  const sampleRate = aac.readUInt16BE(24);
  return sampleRate > 0 ? (FRAME_SAMPLES * 1000) / sampleRate : 0;
}

function contentOf(box: string, head: Buffer): Buffer | null {
  const at = head.indexOf(box);
  return at < 0 ? null : head.subarray(at + box.length);
}

function firstPlayedSample(edits: Buffer): number {
  const hasLongNumbers = edits.readUInt8(0) === 1;
  return edits.readInt32BE(hasLongNumbers ? 20 : 12);
}

/** Some servers send everything, whatever they are asked for. */
async function firstBytes(url: string): Promise<Buffer> {
  const request = get(url, { headers: { range: `bytes=0-${HEAD_BYTES - 1}` } });
  const [answer] = (await once(request, 'response')) as [IncomingMessage];
  let head = Buffer.alloc(0);
  for await (const chunk of answer) {
    head = Buffer.concat([head, chunk]);
    if (head.length >= HEAD_BYTES) break;
  }
  return head.subarray(0, HEAD_BYTES);
}
