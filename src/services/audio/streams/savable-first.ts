import { defaultStreamPriorityFor } from '../../../data/models/settings';
import type { AudioStreamRequest, SourceId } from '../../../data/sources/capabilities';

/** Asks in the person's order, and then for what it leaves out. HLS comes last: a list of pieces can't be saved. */
export function savableFirst<R extends AudioStreamRequest>(request: R, sourceType: SourceId): R {
  const types = new Set([...request.config.streamPriority, ...defaultStreamPriorityFor(sourceType)]);
  const streamPriority = [...types].sort((a, b) => Number(a === 'hls') - Number(b === 'hls'));
  return { ...request, config: { ...request.config, streamPriority } };
}
