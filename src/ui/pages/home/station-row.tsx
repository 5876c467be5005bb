import { radioControllerProvider } from '../../../providers/radio/radio-controller';
import { liveStationsFirst } from '../../../services/radio/radio-state';
import { useWatch } from '../../../state/react';
import { HorizontalScrollSection } from '../../widgets/layout/horizontal-scroll-section';
import { PlayableStation } from '../../widgets/radio/playable-station';

const MOST_STATIONS = 20;

export function StationRow() {
  const stations = useWatch(radioControllerProvider, (state) => liveStationsFirst(state).slice(0, MOST_STATIONS));
  return (
    <HorizontalScrollSection itemWidth={120}>
      {stations.map((station) => (
        <PlayableStation key={station.id} station={station} coverSize={100} isCompact />
      ))}
    </HorizontalScrollSection>
  );
}
