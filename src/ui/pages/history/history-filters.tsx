import CalendarIcon from '@mui/icons-material/CalendarTodayOutlined';
import CloseIcon from '@mui/icons-material/Close';
import { Box, Chip } from '@mui/material';
import { SourceIds } from '../../../data/models/source-ids';
import { historySortOrders } from '../../../data/repositories/play-history-repository';
import { useTexts } from '../../../i18n/use-texts';
import { playHistoryPageProvider } from '../../../providers/history/play-history-page';
import { todayProvider } from '../../../providers/system/today';
import { useContainer, useWatch } from '../../../state/react';
import { ChipStrip } from '../../widgets/menus/chip-strip';
import { ChoiceChip } from '../../widgets/menus/choice-chip';
import { SortMenuButton } from '../../widgets/menus/sort-menu-button';
import { formatDay } from './history-dates';

const sources: readonly (string | null)[] = [null, SourceIds.bilibili, SourceIds.youtube];
const orderLabels = { timeDesc: 'sortTimeDesc', timeAsc: 'sortTimeAsc', playCount: 'sortPlayCount' } as const;

export function HistoryFilters() {
  const texts = useTexts().playHistoryPage;
  const container = useContainer();
  const page = container.read(playHistoryPageProvider.notifier);
  const { selectedSource, selectedDate, sortOrder } = useWatch(playHistoryPageProvider);
  const today = new Date(useWatch(todayProvider));
  const showAllDays = () => page.setSelectedDate(null);
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, px: 2, py: 0.5 }}>
      <ChipStrip shownIndex={selectedDate ? sources.length : sources.indexOf(selectedSource)}>
        {sources.map((source) => (
          <ChoiceChip
            key={source}
            name={source ? SourceIds.displayNameFor(source) : texts.filterAll}
            isSelected={source === selectedSource}
            onClick={() => page.setSource(source)}
          />
        ))}
        {selectedDate && (
          <Chip
            icon={<CalendarIcon fontSize="small" />}
            label={formatDay(selectedDate, today)}
            deleteIcon={<CloseIcon />}
            onClick={showAllDays}
            onDelete={showAllDays}
          />
        )}
      </ChipStrip>
      <SortMenuButton
        label={texts[orderLabels[sortOrder]]}
        actions={() =>
          historySortOrders.map((id) => ({ id, label: texts[orderLabels[id]], isSelected: id === sortOrder }))
        }
        onSelect={(order) => page.setSortOrder(order)}
      />
    </Box>
  );
}
