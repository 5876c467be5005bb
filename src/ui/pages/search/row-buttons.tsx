import ExpandLessIcon from '@mui/icons-material/ExpandLess';
import ExpandMoreIcon from '@mui/icons-material/ExpandMore';
import { Box } from '@mui/material';
import { useTexts } from '../../../i18n/use-texts';
import { videoPartsProvider } from '../../../providers/search/video-parts';
import { useContainer, useWatch } from '../../../state/react';
import type { TrackAction } from '../../handlers/track-actions';
import { ActionMenuButton, type ActionMenuProps } from '../../widgets/menus/action-menu';
import { ToolButton } from '../../widgets/menus/tool-button';

export interface RowButtonsProps extends ActionMenuProps<TrackAction> {
  /** Shows or hides the parts below the row; absent without parts. */
  readonly expandKey?: string | false;
}

/** The buttons at the end of a row. */
export function RowButtons({ expandKey = false, ...menu }: RowButtonsProps) {
  return (
    <>
      <Box
        sx={{
          width: 40,
          // Where the durations stand in a column, they stay in line.
          '@container (max-width: 599px)': { '&:empty': { display: 'none' } },
        }}
      >
        {expandKey !== false && <ExpandButton rowKey={expandKey} />}
      </Box>
      <ActionMenuButton {...menu} />
    </>
  );
}

function ExpandButton({ rowKey }: { rowKey: string }) {
  const t = useTexts();
  const container = useContainer();
  const isExpanded = useWatch(videoPartsProvider, ({ expanded }) => expanded.has(rowKey));
  return (
    <ToolButton
      label={isExpanded ? t.general.collapse : t.general.expand}
      Icon={isExpanded ? ExpandLessIcon : ExpandMoreIcon}
      onClick={() => container.read(videoPartsProvider.notifier).toggleExpanded(rowKey)}
    />
  );
}
