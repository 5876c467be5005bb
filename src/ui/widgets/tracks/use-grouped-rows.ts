import { useCallback, useMemo, useState } from 'react';
import type { Track } from '../../../data/models/track';
import { groupTracks, type TrackGroup } from './track-group';

export type GroupedRow = { readonly key: string } & (
  | { readonly group: TrackGroup; readonly isExpanded: boolean }
  | { readonly part: Track }
);

const uniqueKeyOf = (part: Track) => part.uniqueKey;

/** A row for each video, and below it one for each part while it is expanded. It stays so when the tracks change. */
export function useGroupedRows(tracks: readonly Track[], keyOfPart = uniqueKeyOf) {
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  const toggle = useCallback((groupKey: string) => {
    setExpanded((before) => {
      const after = new Set(before);
      if (!after.delete(groupKey)) after.add(groupKey);
      return after;
    });
  }, []);
  const groups = useMemo(() => groupTracks(tracks), [tracks]);
  const rows = useMemo(
    () =>
      groups.flatMap((group): GroupedRow[] => {
        const isExpanded = group.hasMultipleParts && expanded.has(group.groupKey);
        const parts = isExpanded ? group.tracks.map((part) => ({ key: keyOfPart(part), part })) : [];
        return [{ key: group.groupKey, group, isExpanded }, ...parts];
      }),
    [groups, expanded, keyOfPart],
  );
  return { rows, toggle };
}
