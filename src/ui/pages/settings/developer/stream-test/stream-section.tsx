import ExpandMoreIcon from '@mui/icons-material/ExpandMore';
import { Accordion, AccordionSummary, Button, List, ListItem, ListItemText } from '@mui/material';
import type { StreamType } from '../../../../../data/models/settings';
import { useTexts } from '../../../../../i18n/use-texts';
import { streamTypeTitles } from '../../../../../services/stream-test/stream-rows';
import { RADIUS } from '../../../../theme/layout';
import { useStreamTest } from './use-stream-test';

export function StreamSection({ type }: { type: StreamType }) {
  const t = useTexts();
  const { test, streams, currentStream, isLoading } = useStreamTest();
  const rows = streams.filter((row) => row.type === type);
  if (rows.length === 0) return null;
  return (
    <Accordion
      square
      disableGutters
      elevation={0}
      defaultExpanded={type === 'audioOnly'}
      sx={{ borderRadius: RADIUS.lg, overflow: 'hidden', '&::before': { content: 'none' } }}
    >
      <AccordionSummary expandIcon={<ExpandMoreIcon />} sx={{ typography: 'subtitle2' }}>
        {streamTypeTitles[type]} ({rows.length})
      </AccordionSummary>
      <List dense disablePadding>
        {rows.map((row) => (
          <ListItem
            key={row.url}
            aria-current={row === currentStream}
            sx={{ pr: 1, '&[aria-current=true]': { bgcolor: 'action.selected' } }}
          >
            <ListItemText
              primary={row.label}
              secondary={row.detail}
              slotProps={{ secondary: { variant: 'caption' } }}
              sx={{ overflowWrap: 'anywhere' }}
            />
            <Button size="small" disabled={isLoading} onClick={() => test.verifyStream(row)} sx={BUTTON}>
              {t.debug.verify}
            </Button>
            <Button size="small" disabled={isLoading} onClick={() => test.playStream(row)} sx={BUTTON}>
              {t.debug.play}
            </Button>
          </ListItem>
        ))}
      </List>
    </Accordion>
  );
}

const BUTTON = { flexShrink: 0, minWidth: 44, px: 1 } as const;
