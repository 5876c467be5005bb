import ArrowDropDownIcon from '@mui/icons-material/ArrowDropDown';
import AutoAwesomeIcon from '@mui/icons-material/AutoAwesomeOutlined';
import ScheduleIcon from '@mui/icons-material/Schedule';
import SortIcon from '@mui/icons-material/Sort';
import TrendingUpIcon from '@mui/icons-material/TrendingUp';
import { Button } from '@mui/material';
import type { SearchOrder } from '../../../data/sources/capabilities';
import { useTexts } from '../../../i18n/use-texts';
import { searchProvider } from '../../../providers/search/search';
import { useContainer, useWatch } from '../../../state/react';
import { RADIUS, TOUCH_AREA } from '../../theme/layout';
import { type MenuAction, useActionMenu } from '../../widgets/menus/action-menu';

const icons = { relevance: AutoAwesomeIcon, playCount: TrendingUpIcon, publishDate: ScheduleIcon } as const;
const orders: readonly SearchOrder[] = ['relevance', 'playCount', 'publishDate'];

export function SortButton() {
  const t = useTexts();
  const container = useContainer();
  const current = useWatch(searchProvider, ({ searchOrder }) => searchOrder);
  const open = useActionMenu({
    actions: () =>
      orders.map(
        (id): MenuAction<SearchOrder> => ({
          id,
          icon: icons[id],
          label: t.searchPage.sort[id],
          isSelected: id === current,
        }),
      ),
    onSelect: (order) => void container.read(searchProvider.notifier).setSearchOrder(order),
  });
  return (
    <Button
      variant="outlined"
      color="inherit"
      aria-haspopup="menu"
      startIcon={<SortIcon />}
      endIcon={<ArrowDropDownIcon />}
      onClick={(event) => void open(event.currentTarget)}
      sx={{
        ...TOUCH_AREA,
        flexShrink: 0,
        minHeight: 32,
        py: 0,
        px: { xs: 1.5, sm: 1 },
        borderRadius: RADIUS.xl,
        borderColor: 'outlineVariant',
        color: 'text.secondary',
        fontSize: '0.8125rem',
        '& .MuiButton-startIcon': { ml: 0, mr: 0.5, display: { xs: 'none', sm: 'inherit' } },
        '& .MuiButton-endIcon': { ml: 0, mr: -0.5 },
      }}
    >
      {t.searchPage.sort[`${current}Short`]}
    </Button>
  );
}
