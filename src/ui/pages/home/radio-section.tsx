import { Box } from '@mui/material';
import { useTexts } from '../../../i18n/use-texts';
import { storedStationsProvider } from '../../../providers/home/home-layout';
import { dataOf } from '../../../state/async-value';
import { useWatch } from '../../../state/react';
import { useNavigation } from '../../navigation/navigation';
import { PageCode } from '../../navigation/page-code';
import { HomeSection } from './home-section';
import { useLater } from './use-later';

const stationRow = new PageCode(async () => (await import('./station-row')).StationRow);

export function RadioSection() {
  const hasStations = useWatch(storedStationsProvider, (stations) => Boolean(dataOf(stations)?.length));
  return hasStations && <Stations />;
}

function Stations() {
  const t = useTexts();
  const navigation = useNavigation();
  const StationRow = useLater(stationRow);
  return (
    <HomeSection title={t.home.radio} link={{ label: t.home.viewAll, onClick: () => navigation.begin('/radio') }}>
      <Box sx={{ height: 140 }}>{StationRow && <StationRow />}</Box>
    </HomeSection>
  );
}
