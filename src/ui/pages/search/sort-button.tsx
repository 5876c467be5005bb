import AutoAwesomeIcon from '@mui/icons-material/AutoAwesomeOutlined';
import ScheduleIcon from '@mui/icons-material/Schedule';
import TrendingUpIcon from '@mui/icons-material/TrendingUp';
import type { SearchOrder } from '../../../data/sources/capabilities';
import { useTexts } from '../../../i18n/use-texts';
import { searchProvider } from '../../../providers/search/search';
import { useContainer, useWatch } from '../../../state/react';
import { SortMenuButton } from '../../widgets/menus/sort-menu-button';

const icons = { relevance: AutoAwesomeIcon, playCount: TrendingUpIcon, publishDate: ScheduleIcon } as const;
const orders: readonly SearchOrder[] = ['relevance', 'playCount', 'publishDate'];

export function SortButton() {
  const t = useTexts();
  const container = useContainer();
  const current = useWatch(searchProvider, ({ searchOrder }) => searchOrder);
  return (
    <SortMenuButton
      label={t.searchPage.sort[`${current}Short`]}
      actions={() =>
        orders.map((id) => ({ id, icon: icons[id], label: t.searchPage.sort[id], isSelected: id === current }))
      }
      onSelect={(order) => void container.read(searchProvider.notifier).setSearchOrder(order)}
    />
  );
}
