import MenuIcon from '@mui/icons-material/Menu';
import MenuOpenIcon from '@mui/icons-material/MenuOpen';
import { Box, ButtonBase, Divider, IconButton, Tooltip, Typography } from '@mui/material';
import type { MouseEventHandler } from 'react';
import { useTexts } from '../../i18n/use-texts';
import { destinations } from '../navigation/destinations';
import { RADIUS } from '../theme/layout';
import { DestinationButton, type DestinationsProps } from './navigation-bar';

export const RAIL_WIDTH = 72;
export const NAVIGATION_COLUMN_WIDTH = 256;

/** Icons with small labels, beside the page. */
export function NavigationRail({ selected, onSelect, onExpand }: DestinationsProps & { onExpand?: MouseEventHandler }) {
  const t = useTexts();
  return (
    <Box
      component="nav"
      sx={{ width: RAIL_WIDTH, height: 1, overflowY: 'auto', bgcolor: 'surfaceContainerLow', py: 1, flexShrink: 0 }}
    >
      {onExpand && (
        <Box sx={{ textAlign: 'center', mb: 1 }}>
          <Tooltip title={t.nav.expandNav}>
            <IconButton aria-label={t.nav.expandNav} onClick={onExpand}>
              <MenuIcon />
            </IconButton>
          </Tooltip>
          <Divider sx={{ mx: 1.5, mt: 1 }} />
        </Box>
      )}
      {destinations.map((destination) => (
        <Box key={destination.path} sx={{ display: 'flex' }}>
          <DestinationButton
            destination={destination}
            label={t.nav[destination.label]}
            isSelected={destination === selected}
            onSelect={onSelect}
          />
        </Box>
      ))}
    </Box>
  );
}

/** Icons with their labels beside them, for wide windows. */
export function NavigationColumn({
  selected,
  onSelect,
  onCollapse,
}: DestinationsProps & { onCollapse: MouseEventHandler }) {
  const t = useTexts();
  return (
    <Box
      component="nav"
      sx={{
        width: NAVIGATION_COLUMN_WIDTH,
        height: 1,
        bgcolor: 'surfaceContainerLow',
        display: 'flex',
        flexDirection: 'column',
      }}
    >
      <Box sx={{ display: 'flex', alignItems: 'center', justifyContent: 'space-between', pl: 3, pr: 1.5, py: 1.5 }}>
        <Typography component="span" sx={{ fontSize: 24, fontWeight: 700 }}>
          QOR
        </Typography>
        <Tooltip title={t.nav.collapseNav}>
          <IconButton aria-label={t.nav.collapseNav} onClick={onCollapse}>
            <MenuOpenIcon />
          </IconButton>
        </Tooltip>
      </Box>
      <Divider sx={{ mx: 2 }} />
      <Box sx={{ overflowY: 'auto', p: 1.5, display: 'grid', gap: 0.5 }}>
        {destinations.map((destination) => {
          const isSelected = destination === selected;
          const Icon = isSelected ? destination.SelectedIcon : destination.Icon;
          return (
            <ButtonBase
              key={destination.path}
              aria-current={isSelected ? 'page' : undefined}
              onClick={() => onSelect(destination)}
              sx={{
                justifyContent: 'flex-start',
                gap: 1.5,
                px: 2,
                height: 56,
                borderRadius: RADIUS.pill,
                transition: 'background-color 200ms',
                bgcolor: isSelected ? 'secondaryContainer' : 'transparent',
                color: isSelected ? 'onSecondaryContainer' : 'onSurfaceVariant',
                '&:hover': { bgcolor: isSelected ? 'secondaryContainer' : 'action.hover' },
              }}
            >
              <Icon />
              <Typography noWrap variant="body2" sx={{ fontWeight: isSelected ? 600 : 400 }}>
                {t.nav[destination.label]}
              </Typography>
            </ButtonBase>
          );
        })}
      </Box>
    </Box>
  );
}
