import type { SvgIconComponent } from '@mui/icons-material';
import { Box, Typography } from '@mui/material';

export interface SectionHeaderProps {
  readonly icon: SvgIconComponent;
  readonly title: string;
}

/** Above a section of a detail panel. */
export function SectionHeader({ icon: Icon, title }: SectionHeaderProps) {
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, mb: 1, color: 'primary.main' }}>
      <Icon sx={{ fontSize: 18 }} />
      <Typography variant="subtitle2" component="h3">
        {title}
      </Typography>
    </Box>
  );
}
