import ViewColumnOutlinedIcon from '@mui/icons-material/ViewColumnOutlined';
import { useTexts } from '../../../../i18n/use-texts';
import { SettingsSection } from '../tiles/settings-section';
import { NavigationTile } from '../tiles/tile';
import { ImageCacheTile } from './image-cache-tile';
import { LyricsCacheTile } from './lyrics-cache-tile';
import { RadioRefreshIntervalTile, RankingRefreshIntervalTile } from './refresh-interval-tiles';

export function CacheSection() {
  const t = useTexts();
  const { title, subtitle } = t.settings.homeRankingSettings;
  return (
    <SettingsSection title={t.settings.cache}>
      <ImageCacheTile />
      <LyricsCacheTile />
      <NavigationTile Icon={ViewColumnOutlinedIcon} title={title} subtitle={subtitle} path="/settings/home-ranking" />
      <RankingRefreshIntervalTile />
      <RadioRefreshIntervalTile />
    </SettingsSection>
  );
}
