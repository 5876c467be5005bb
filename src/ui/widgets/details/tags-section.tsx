import LocalOfferIcon from '@mui/icons-material/LocalOffer';
import { Box, Chip } from '@mui/material';
import { RADIUS } from '../../theme/layout';
import { SectionHeader } from './section-header';

export interface TagsSectionProps {
  readonly title: string;
  /** Separated by commas. */
  readonly tags: string;
}

export function TagsSection({ title, tags }: TagsSectionProps) {
  const names = tags
    .split(',')
    .map((name) => name.trim())
    .filter((name) => name !== '');
  return (
    <Box component="section">
      <SectionHeader icon={LocalOfferIcon} title={title} />
      <Box component="ul" sx={{ display: 'flex', flexWrap: 'wrap', gap: 1, m: 0, p: 0, listStyle: 'none' }}>
        {names.map((name, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a service may give a tag twice
          <li key={place}>
            <Chip size="small" label={name} sx={{ borderRadius: RADIUS.xl, color: 'onSurfaceVariant' }} />
          </li>
        ))}
      </Box>
    </Box>
  );
}
