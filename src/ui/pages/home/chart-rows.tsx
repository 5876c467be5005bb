import { partKey } from '../../../data/models/same-track';
import type { Track } from '../../../data/models/track';
import { useTrackActions } from '../../handlers/use-track-actions';
import { RankingTrackTile } from '../../widgets/tracks/ranking-track-tile';

export function ChartRows({ tracks }: { tracks: readonly Track[] }) {
  const actions = useTrackActions();
  return tracks.map((track, index) => (
    <RankingTrackTile key={partKey(track)} track={track} rank={index + 1} actions={actions} />
  ));
}
