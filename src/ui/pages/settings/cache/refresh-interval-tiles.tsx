import LeaderboardOutlinedIcon from '@mui/icons-material/LeaderboardOutlined';
import RadioOutlinedIcon from '@mui/icons-material/RadioOutlined';
import { useTexts } from '../../../../i18n/use-texts';
import { refreshSettingsProvider } from '../../../../providers/settings/refresh';
import { useContainer, useWatch } from '../../../../state/react';
import { ChoiceTile } from '../tiles/choice-tile';

const RANKING_MINUTES = [30, 60, 120, 240];
const RADIO_MINUTES = [1, 3, 5, 10];

export function RankingRefreshIntervalTile() {
  const texts = useTexts().settings.refreshInterval;
  const refresh = useContainer().read(refreshSettingsProvider.notifier);
  const minutes = useWatch(refreshSettingsProvider, (settings) => settings.rankingRefreshIntervalMinutes);
  const formatInterval = (n: number) => (n < 60 ? texts.minutes({ n }) : texts.hours({ n: Math.floor(n / 60) }));
  return (
    <ChoiceTile
      Icon={LeaderboardOutlinedIcon}
      title={texts.rankingTitle}
      subtitle={texts.rankingSubtitle({ interval: formatInterval(minutes) })}
      choices={RANKING_MINUTES.map((value) => ({ value, label: formatInterval(value) }))}
      value={minutes}
      onChoose={(chosen) => void refresh.setRankingRefreshInterval(chosen)}
    />
  );
}

export function RadioRefreshIntervalTile() {
  const texts = useTexts().settings.refreshInterval;
  const refresh = useContainer().read(refreshSettingsProvider.notifier);
  const minutes = useWatch(refreshSettingsProvider, (settings) => settings.radioRefreshIntervalMinutes);
  return (
    <ChoiceTile
      Icon={RadioOutlinedIcon}
      title={texts.radioTitle}
      subtitle={texts.radioSubtitle({ interval: texts.minutes({ n: minutes }) })}
      choices={RADIO_MINUTES.map((value) => ({ value, label: texts.minutes({ n: value }) }))}
      value={minutes}
      onChoose={(chosen) => void refresh.setRadioRefreshInterval(chosen)}
    />
  );
}
