/** By the id of a remote playlist, the source ids of those of the chosen tracks that it was found to hold. */
export type RemoteMembership = ReadonlyMap<string, ReadonlySet<string>>;

/** A playlist holds a song or a video; null when it may hold others, since it could not be read to its end. */
export type Holding = readonly [playlistId: string, sourceId: string | null];

/** How some tracks stand to the playlists of an account, and what the person wants changed. All are playlist ids. */
export interface PlaylistMarks {
  /** Hold all of the tracks. */
  readonly initial: ReadonlySet<string>;
  /** Hold some of them, or may do so. */
  readonly partial: ReadonlySet<string>;
  /** Are to hold all. */
  readonly selected: ReadonlySet<string>;
  /** Hold some and are to hold none. */
  readonly cleared: ReadonlySet<string>;
  readonly membership: RemoteMembership;
  /** Could not be read to their end, so that they may hold more than was found. */
  readonly unsure: ReadonlySet<string>;
}

export const noMarks: PlaylistMarks = {
  initial: new Set(),
  partial: new Set(),
  selected: new Set(),
  cleared: new Set(),
  membership: new Map(),
  unsure: new Set(),
};

export function markOf({ selected, partial, cleared }: PlaylistMarks, id: string): 'all' | 'some' | 'none' {
  if (selected.has(id)) return 'all';
  return partial.has(id) && !cleared.has(id) ? 'some' : 'none';
}

/** A playlist that holds some of the tracks goes from some over all to none, and back to some. */
export function toggleMark(marks: PlaylistMarks, id: string): PlaylistMarks {
  const selected = new Set(marks.selected);
  const cleared = new Set(marks.cleared);
  if (selected.delete(id)) {
    if (marks.partial.has(id)) cleared.add(id);
  } else if (!cleared.delete(id)) {
    selected.add(id);
  }
  return { ...marks, selected, cleared };
}

export function withHoldings(marks: PlaylistMarks, holdings: readonly Holding[]): PlaylistMarks {
  const membership = new Map(marks.membership);
  const unsure = new Set(marks.unsure);
  for (const [id, sourceId] of holdings) {
    if (sourceId === null) unsure.add(id);
    else membership.set(id, new Set(membership.get(id)).add(sourceId));
  }
  return { ...marks, membership, unsure };
}

/** Marks the playlists by what they hold of so many songs or videos. What was ticked meanwhile stays ticked. */
export function markByMembership(marks: PlaylistMarks, sourceIdCount: number): PlaylistMarks {
  const initial = new Set<string>();
  const partial = new Set(marks.unsure);
  for (const [id, held] of marks.membership) (held.size < sourceIdCount ? partial : initial).add(id);
  return { ...marks, initial, partial, selected: new Set([...marks.selected, ...initial]) };
}

export function computeRemotePlaylistSelectionChanges({ initial, selected, cleared }: PlaylistMarks) {
  return {
    add: [...selected].filter((id) => !initial.has(id)),
    remove: [...[...initial].filter((id) => !selected.has(id)), ...cleared],
  };
}
