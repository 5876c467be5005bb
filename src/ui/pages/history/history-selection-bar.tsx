import DeleteOutlineIcon from '@mui/icons-material/DeleteOutlineOutlined';
import { useTexts } from '../../../i18n/use-texts';
import {
  groupedPlayHistoryProvider,
  playHistoryPageProvider,
  selectionOfPlays,
} from '../../../providers/history/play-history-page';
import { useContainer, useWatch } from '../../../state/react';
import { isOfferedForPlays, type PlayHistoryActions } from '../../handlers/play-history-actions';
import { type MultiTrackAction, multiTrackMenu } from '../../handlers/track-actions';
import { useTrackActions } from '../../handlers/use-track-actions';
import { SelectionBar } from '../../widgets/layout/selection-bar';

/** What is selected but hidden by a filter is deleted too, yet neither queued nor put into a playlist. */
export function HistorySelectionBar({ actions }: { actions: PlayHistoryActions }) {
  const t = useTexts();
  const trackActions = useTrackActions();
  const page = useContainer().read(playHistoryPageProvider.notifier);
  const state = useWatch(playHistoryPageProvider);
  const shown = [...(useWatch(groupedPlayHistoryProvider)?.values() ?? [])].flat();
  const run = async (action: MultiTrackAction | 'delete') => {
    if (action === 'delete') return actions.tellDeleted(page.deleteSelected());
    const tracks = shown.filter(({ id }) => state.selectedIds.has(id)).map((play) => play.toTrack());
    if (tracks.length === 0) return;
    const { handled } = await trackActions.handleMulti(action, tracks);
    if (handled) page.exitMultiSelectMode();
  };
  return (
    <SelectionBar<MultiTrackAction | 'delete'>
      title={t.playHistoryPage.selectedCount({ count: state.selectedIds.size })}
      hasSelection={state.selectedIds.size > 0}
      areAllSelected={selectionOfPlays(state, shown) === 'all'}
      onSelectAll={() => page.selectAll(shown)}
      onDeselectAll={() => page.deselectAll()}
      onExit={() => page.exitMultiSelectMode()}
      actions={() => [
        ...multiTrackMenu(t).filter(isOfferedForPlays),
        {
          id: 'delete',
          icon: DeleteOutlineIcon,
          label: t.playHistoryPage.deleteRecord,
          destructive: true,
          startsGroup: true,
        },
      ]}
      onSelect={(action) => void run(action)}
    />
  );
}
