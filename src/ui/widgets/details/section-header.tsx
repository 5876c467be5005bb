import type { SvgIconComponent } from '@mui/icons-material';
import { Box, Typography } from '@mui/material';
import type { PropsWithChildren } from 'react';

export interface SectionHeaderProps {
  readonly icon: SvgIconComponent;
  readonly title: string;
}

/** The header of a section in a detail view, with its children at the end of the row. */
export function SectionHeader({ icon: Icon, title, children }: PropsWithChildren<SectionHeaderProps>) {
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, mb: 1, color: 'primary.main' }}>
      <Icon sx={{ fontSize: 18 }} />
      <Typography variant="subtitle2" component="h3" noWrap sx={{ flex: 1, fontWeight: 600 }}>
        {title}
      </Typography>
      {children}
    </Box>
  );
}
