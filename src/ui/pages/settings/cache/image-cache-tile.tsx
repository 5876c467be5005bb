import DeleteOutlinedIcon from '@mui/icons-material/DeleteOutlined';
import StorageIcon from '@mui/icons-material/Storage';
import { Logger } from '../../../../core/logging/logger';
import { toastServiceProvider } from '../../../../core/toasts/toast-service';
import { useTexts } from '../../../../i18n/use-texts';
import {
  clearImageCache,
  imageCacheLimitProvider,
  imageCacheSizeProvider,
} from '../../../../providers/settings/image-cache';
import { useContainer, useWatch } from '../../../../state/react';
import { ChoiceTile } from '../tiles/choice-tile';
import { Tile } from '../tiles/tile';

const log = new Logger('ImageCacheTile');

const LIMITS_MB = [16, 32, 48, 64];

export function ImageCacheTile() {
  const texts = useTexts().settings.imageCache;
  const container = useContainer();
  const limit = useWatch(imageCacheLimitProvider);
  return (
    <ChoiceTile
      Icon={StorageIcon}
      title={texts.title}
      subtitle={texts.maxSize({ size: formatLimit(limit) })}
      choices={LIMITS_MB.map((value) => ({ value, label: formatLimit(value) }))}
      value={limit}
      onChoose={(megabytes) => void container.read(imageCacheLimitProvider.notifier).setMaxCacheSizeMB(megabytes)}
      footer={(closeDialog) => <ClearImageCacheTile onStart={closeDialog} />}
    />
  );
}

function ClearImageCacheTile({ onStart }: { onStart: () => void }) {
  const t = useTexts();
  const texts = t.settings.imageCache;
  const container = useContainer();
  const size = useWatch(imageCacheSizeProvider);
  const clear = async () => {
    onStart();
    const toasts = container.read(toastServiceProvider);
    try {
      await clearImageCache(container);
      toasts.showSuccess(texts.cacheCleared);
    } catch (error) {
      toasts.showFailure(log, error);
    }
  };
  const unknown = size.status === 'error' ? t.general.loadFailed : texts.calculating;
  return (
    <Tile
      Icon={DeleteOutlinedIcon}
      title={texts.clearTitle}
      subtitle={size.status === 'data' ? texts.currentCacheSize({ size: formatSize(size.value) }) : unknown}
      trailing={null}
      onClick={clear}
    />
  );
}

function formatLimit(megabytes: number): string {
  return megabytes < 1024 ? `${megabytes} MB` : `${(megabytes / 1024).toFixed(1)} GB`;
}

function formatSize(megabytes: number): string {
  return megabytes < 1 ? `${(megabytes * 1024).toFixed(1)} KB` : `${megabytes.toFixed(1)} MB`;
}
