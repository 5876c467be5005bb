import DeleteOutlinedIcon from '@mui/icons-material/DeleteOutlined';
import LyricsOutlinedIcon from '@mui/icons-material/LyricsOutlined';
import { toastServiceProvider } from '../../../../core/toasts/toast-service';
import { useTexts } from '../../../../i18n/use-texts';
import { lyricsCacheServiceProvider } from '../../../../providers/lyrics/lyrics-cache';
import { lyricsCacheLimitProvider, lyricsCacheStatsProvider } from '../../../../providers/settings/lyrics-cache-limit';
import { useContainer, useWatch } from '../../../../state/react';
import { ChoiceTile } from '../tiles/choice-tile';
import { Tile } from '../tiles/tile';

const LIMITS = [10, 30, 50, 100, 200];

export function LyricsCacheTile() {
  const texts = useTexts().settings.lyricsCache;
  const container = useContainer();
  const limit = useWatch(lyricsCacheLimitProvider);
  return (
    <ChoiceTile
      Icon={LyricsOutlinedIcon}
      title={texts.title}
      subtitle={texts.maxFiles({ count: limit })}
      choices={LIMITS.map((count) => ({ value: count, label: texts.maxFiles({ count }) }))}
      value={limit}
      onChoose={(count) => void container.read(lyricsCacheLimitProvider.notifier).setMaxLyricsCacheFiles(count)}
      footer={(closeDialog) => <ClearLyricsCacheTile onStart={closeDialog} />}
    />
  );
}

function ClearLyricsCacheTile({ onStart }: { onStart: () => void }) {
  const t = useTexts();
  const texts = t.settings.lyricsCache;
  const container = useContainer();
  const stats = useWatch(lyricsCacheStatsProvider);
  const clear = async () => {
    onStart();
    const toasts = container.read(toastServiceProvider);
    if (await container.read(lyricsCacheServiceProvider).clear()) toasts.showSuccess(texts.cacheCleared);
    else toasts.showError(texts.clearFailed);
  };
  const unknown = stats.status === 'error' ? t.general.loadFailed : texts.calculating;
  return (
    <Tile
      Icon={DeleteOutlinedIcon}
      title={texts.clearTitle}
      subtitle={
        stats.status === 'data'
          ? texts.currentCache({ count: stats.value.fileCount, size: stats.value.formattedSize })
          : unknown
      }
      trailing={null}
      onClick={clear}
    />
  );
}
