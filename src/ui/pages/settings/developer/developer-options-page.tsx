import ArticleIcon from '@mui/icons-material/ArticleOutlined';
import BugReportIcon from '@mui/icons-material/BugReportOutlined';
import CheckCircleIcon from '@mui/icons-material/CheckCircle';
import MusicNoteIcon from '@mui/icons-material/MusicNoteOutlined';
import StorageIcon from '@mui/icons-material/StorageOutlined';
import TuneIcon from '@mui/icons-material/Tune';
import { Box, MenuItem, Select } from '@mui/material';
import { logLevels } from '../../../../core/logging/log-entry';
import { useTexts } from '../../../../i18n/use-texts';
import { developerOptionsProvider } from '../../../../providers/settings/developer-options';
import { useContainer, useWatch } from '../../../../state/react';
import { SettingsFrame } from '../tiles/settings-frame';
import { SettingsSection } from '../tiles/settings-section';
import { NavigationTile, TILE, TileLabel } from '../tiles/tile';
import { DatabaseInfoTile, ResetDataTile } from './data-tiles';
import { MemoryInfoTile } from './memory-info-tile';

export function DeveloperOptionsPage() {
  const t = useTexts();
  const texts = t.settings.developerOptions;
  return (
    <SettingsFrame title={texts.title}>
      <SettingsSection title={texts.debugTools}>
        <MemoryInfoTile />
        <NavigationTile
          Icon={ArticleIcon}
          title={texts.liveLog}
          subtitle={texts.liveLogSubtitle}
          path="/settings/developer/logs"
        />
        <LogLevelTile />
        <NavigationTile
          Icon={StorageIcon}
          title={texts.dbViewer}
          subtitle={texts.dbViewerSubtitle}
          path="/settings/developer/database"
        />
        <NavigationTile
          Icon={MusicNoteIcon}
          title={texts.ytStreamTest}
          subtitle={texts.ytStreamTestSubtitle}
          path="/settings/developer/stream-test"
        />
      </SettingsSection>
      <SettingsSection title={texts.dataManagement}>
        <DatabaseInfoTile />
        <ResetDataTile />
      </SettingsSection>
      <SettingsSection title={texts.devInfo}>
        <Box sx={TILE}>
          <TileLabel Icon={BugReportIcon} title={texts.debugMode} subtitle={t.general.enabled} />
          <CheckCircleIcon color="primary" />
        </Box>
      </SettingsSection>
    </SettingsFrame>
  );
}

function LogLevelTile() {
  const texts = useTexts().settings.developerOptions;
  const container = useContainer();
  const logLevel = useWatch(developerOptionsProvider, (options) => options.logLevel);
  return (
    <Box sx={TILE}>
      <TileLabel Icon={TuneIcon} title={texts.logLevel} subtitle={texts.logLevelSubtitle} />
      <Select
        variant="standard"
        disableUnderline
        value={logLevel}
        onChange={({ target }) => container.read(developerOptionsProvider.notifier).setLogLevel(target.value)}
        inputProps={{ 'aria-label': texts.logLevel }}
        sx={{ flexShrink: 0 }}
      >
        {logLevels.map((level) => (
          <MenuItem key={level} value={level}>
            {level.toUpperCase()}
          </MenuItem>
        ))}
      </Select>
    </Box>
  );
}
