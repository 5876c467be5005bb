import ExpandMoreIcon from '@mui/icons-material/ExpandMore';
import { Accordion, AccordionDetails, AccordionSummary, Box, Typography } from '@mui/material';
import { useTexts } from '../../../../i18n/use-texts';
import type { License } from '../../../../platform/licenses';
import { appVersionProvider } from '../../../../providers/system/app-version';
import { licensesProvider } from '../../../../providers/system/licenses';
import { dataOf } from '../../../../state/async-value';
import { useContainer, useWatch } from '../../../../state/react';
import { ErrorDisplay } from '../../../widgets/feedback/error-display';
import { SettingsFrame } from '../tiles/settings-frame';
import { TileLabel } from '../tiles/tile';

export function LicensesPage() {
  const t = useTexts();
  const container = useContainer();
  const version = useWatch(appVersionProvider, dataOf);
  const licenses = useWatch(licensesProvider);
  return (
    <SettingsFrame title={t.settings.openSource.title} isLoading={licenses.status === 'loading'}>
      <Box sx={{ py: 3, textAlign: 'center' }}>
        <Typography variant="h5" component="p">
          QOR
        </Typography>
        <Typography color="textSecondary">{version}</Typography>
      </Box>
      {licenses.status === 'error' && (
        <ErrorDisplay
          type="general"
          message={t.general.loadFailed}
          onRetry={() => container.invalidate(licensesProvider)}
        />
      )}
      <div lang="en">
        {dataOf(licenses)?.map((license) => (
          <LicenseEntry key={license.name} {...license} />
        ))}
      </div>
    </SettingsFrame>
  );
}

function LicenseEntry({ name, kind, text }: License) {
  return (
    <Accordion
      disableGutters
      elevation={0}
      slotProps={{ heading: { component: 'h2' }, transition: { unmountOnExit: true } }}
      sx={{ bgcolor: 'transparent' }}
    >
      <AccordionSummary expandIcon={<ExpandMoreIcon />} slotProps={{ content: { sx: { my: 0.5 } } }}>
        <TileLabel title={name} subtitle={kind} />
      </AccordionSummary>
      <AccordionDetails>
        <Typography variant="body2" color="textSecondary" sx={{ whiteSpace: 'pre-line', overflowWrap: 'anywhere' }}>
          {text}
        </Typography>
      </AccordionDetails>
    </Accordion>
  );
}
