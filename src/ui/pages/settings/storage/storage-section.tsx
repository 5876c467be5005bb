import DownloadOutlinedIcon from '@mui/icons-material/DownloadOutlined';
import ImageOutlinedIcon from '@mui/icons-material/ImageOutlined';
import SpeedIcon from '@mui/icons-material/Speed';
import type { DownloadImageOption } from '../../../../data/models/settings';
import { useTexts } from '../../../../i18n/use-texts';
import {
  downloadSettingsProvider,
  MOST_AT_ONCE,
  maxConcurrentDownloadsProvider,
} from '../../../../providers/download/download-settings';
import { useContainer, useWatch } from '../../../../state/react';
import type { Choice } from '../tiles/choice-dialog';
import { ChoiceTile } from '../tiles/choice-tile';
import { SettingsSection } from '../tiles/settings-section';
import { NavigationTile } from '../tiles/tile';
import { DownloadPathTile } from './download-path-tile';

export function StorageSection() {
  const t = useTexts();
  const { title, subtitle } = t.settings.downloadManager;
  return (
    <SettingsSection title={t.settings.storage}>
      <NavigationTile Icon={DownloadOutlinedIcon} title={title} subtitle={subtitle} path="/settings/download-manager" />
      <DownloadPathTile />
      <ConcurrentDownloadsTile />
      <DownloadImageOptionTile />
    </SettingsSection>
  );
}

function ConcurrentDownloadsTile() {
  const { title, subtitle, unit } = useTexts().settings.concurrentDownloads;
  const container = useContainer();
  const limit = useWatch(maxConcurrentDownloadsProvider);
  return (
    <ChoiceTile
      Icon={SpeedIcon}
      title={title}
      subtitle={subtitle({ n: limit })}
      choices={Array.from({ length: MOST_AT_ONCE }, (_, index) => ({
        value: index + 1,
        label: unit({ n: index + 1 }),
      }))}
      value={limit}
      onChoose={(count) => void container.read(downloadSettingsProvider.notifier).setMaxConcurrentDownloads(count)}
    />
  );
}

function DownloadImageOptionTile() {
  const texts = useTexts().settings.downloadImage;
  const container = useContainer();
  const option = useWatch(downloadSettingsProvider, ({ downloadImageOption }) => downloadImageOption);
  const choices: readonly Choice<DownloadImageOption>[] = [
    { value: 'none', label: texts.off, description: texts.offDescription },
    { value: 'coverOnly', label: texts.coverOnly, description: texts.coverOnlyDescription },
    { value: 'coverAndAvatar', label: texts.coverAndAvatar, description: texts.coverAndAvatarDescription },
  ];
  return (
    <ChoiceTile
      Icon={ImageOutlinedIcon}
      title={texts.title}
      subtitle={choices.find(({ value }) => value === option)?.label}
      choices={choices}
      value={option}
      onChoose={(chosen) => void container.read(downloadSettingsProvider.notifier).setDownloadImageOption(chosen)}
    />
  );
}
