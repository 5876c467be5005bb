import { t } from '../../../i18n/texts';
import { playQueueSchema } from '../schemas/play-queue-schema';
import { databaseCollection } from './database-collection';
import { showDecimals, showFields, showIds } from './value-texts';

export const playQueueCollection = databaseCollection(playQueueSchema, {
  titleOf: (queue) => `${t.databaseViewer.playQueue} #${queue.id}`,
  subtitleOf: (queue) => `${queue.length} tracks`,
  sectionsOf: (queue) => [
    { title: t.databaseViewer.basicInfo, entries: showFields(queue, 'id', 'length', 'isEmpty', 'isNotEmpty') },
    {
      title: t.databaseViewer.playbackState,
      entries: {
        ...showFields(queue, 'currentIndex', 'currentTrackId', 'lastPositionMs'),
        lastVolume: showDecimals(queue.lastVolume, 2),
        ...showFields(queue, 'hasNext', 'hasPrevious'),
      },
    },
    {
      title: t.databaseViewer.playbackMode,
      entries: {
        ...showFields(queue, 'isShuffleEnabled', 'loopMode'),
        originalOrder: showFirstIds(queue.originalOrder),
      },
    },
    { title: 'Mix 模式', entries: showFields(queue, 'isMixMode', 'mixPlaylistId', 'mixSeedVideoId', 'mixTitle') },
    { title: t.databaseViewer.queueContent, entries: { trackIds: showIds(queue.trackIds) } },
    { title: t.databaseViewer.timestamps, entries: showFields(queue, 'lastUpdated') },
  ],
});

function showFirstIds(ids: readonly number[] | null): string {
  if (ids === null) return 'null';
  return ids.slice(0, 10).join(', ') + (ids.length > 10 ? '...' : '');
}
