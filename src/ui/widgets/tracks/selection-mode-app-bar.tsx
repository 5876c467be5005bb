import CloseIcon from '@mui/icons-material/Close';
import DeselectIcon from '@mui/icons-material/Deselect';
import SelectAllIcon from '@mui/icons-material/SelectAll';
import { Box, Typography } from '@mui/material';
import type { Track } from '../../../data/models/track';
import { useTexts } from '../../../i18n/use-texts';
import { type SelectionProvider, selectionOf } from '../../../providers/ui/selection';
import { useContainer, useWatch } from '../../../state/react';
import type { TrackActionCoordinator } from '../../handlers/track-action-coordinator';
import { isMultiTrackAction, multiTrackMenu } from '../../handlers/track-actions';
import { useBackCloses, useEscapeLeaves } from '../../navigation/overlays';
import { PageHeader } from '../layout/page-header';
import { ActionMenuButton, type MenuAction } from '../menus/action-menu';
import { ToolButton } from '../menus/tool-button';

export interface SelectionModeAppBarProps extends SelectionActionsProps {
  /** The heights of the header that it replaces, so that the rows below stay where they are. */
  readonly height?: 56 | 72 | 112;
}

interface SelectionActionsProps {
  readonly provider: SelectionProvider;
  /** Every track that the page shows. */
  readonly allTracks: readonly Track[];
  readonly trackActions: TrackActionCoordinator;
  /** What only this page offers, below the common actions. */
  readonly pageActions?: readonly MenuAction[];
  readonly onPageAction?: (id: string, tracks: readonly Track[]) => void;
}

/** The header of a page while tracks are being selected. Back and Escape leave selection mode. */
export function SelectionModeAppBar({ height = 56, ...props }: SelectionModeAppBarProps) {
  const t = useTexts();
  const selection = useContainer().read(props.provider.notifier);
  const count = useWatch(props.provider, ({ selected }) => selected.size);
  const exit = () => selection.exitSelectionMode();
  useBackCloses(true, exit);
  useEscapeLeaves(exit);
  const title = (
    <Typography variant="h6" component="h1" noWrap>
      {t.selectionMode.selectedItems({ count })}
    </Typography>
  );
  return (
    <PageHeader
      isRaised
      leading={<ToolButton label={t.selectionMode.exitMode} Icon={CloseIcon} onClick={exit} />}
      title={height < 112 && <Box sx={{ height, display: 'flex', alignItems: 'center' }}>{title}</Box>}
      actions={<SelectionActions {...props} />}
    >
      {height === 112 && <Box sx={{ height: 56, px: 2, pt: 0.5 }}>{title}</Box>}
    </PageHeader>
  );
}

/** Selects all or none, and does something with what is selected. */
function SelectionActions({
  provider,
  allTracks,
  trackActions,
  pageActions = [],
  onPageAction,
}: SelectionActionsProps) {
  const t = useTexts();
  const state = useWatch(provider);
  const selection = useContainer().read(provider.notifier);
  const areAllSelected = selectionOf(state, allTracks) === 'all';
  const run = async (id: string) => {
    const tracks = [...state.selected.values()];
    if (isMultiTrackAction(id)) {
      await trackActions.handleMulti(id, tracks);
      selection.exitSelectionMode();
    } else {
      onPageAction?.(id, tracks);
    }
  };
  return (
    <>
      <ToolButton
        label={areAllSelected ? t.selectionMode.deselectAll : t.selectionMode.selectAll}
        Icon={areAllSelected ? DeselectIcon : SelectAllIcon}
        onClick={() => (areAllSelected ? selection.deselectAll() : selection.selectAll(allTracks))}
      />
      <ActionMenuButton
        isDisabled={state.selected.size === 0}
        actions={() => [
          ...multiTrackMenu(t),
          ...pageActions.map((action, index) => (index === 0 ? { ...action, startsGroup: true } : action)),
        ]}
        onSelect={(id) => void run(id)}
      />
    </>
  );
}
