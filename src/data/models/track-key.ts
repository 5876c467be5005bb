/** What tells tracks apart: the service, its id there and, for one part of a video, the part. A `Track` is one too. */
export interface TrackSourceIdentity {
  readonly sourceType: string;
  readonly sourceId: string;
  readonly cid: number | null;
}

export const TrackKey = {
  /** The same text for the same identity, so it serves as the key of a map and of everything stored about a track. */
  format(sourceType: string, sourceId: string, cid: number | null): string {
    return cid === null ? `${sourceType}:${sourceId}` : `${sourceType}:${sourceId}:${cid}`;
  },

  /** One key for all parts of a video. */
  formatGroup(sourceType: string, sourceId: string): string {
    return `${sourceType}:${sourceId}`;
  },

  /** From the key of a part that of its video. */
  groupOf(trackKey: string): string {
    return trackKey.split(':', 2).join(':');
  },

  of({ sourceType, sourceId, cid }: TrackSourceIdentity): string {
    return TrackKey.format(sourceType, sourceId, cid);
  },
};
