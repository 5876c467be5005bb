import { Box, Switch, Typography } from '@mui/material';
import { SourceIds } from '../../../../data/models/source-ids';
import { useTexts } from '../../../../i18n/use-texts';
import {
  enabledHomeRankingSourceOrderProvider,
  homeRankingSettingsProvider,
} from '../../../../providers/settings/home-ranking';
import { useContainer, useWatch } from '../../../../state/react';
import { sourceIconOf } from '../../../widgets/badges/source-badge';
import { OrderList } from '../tiles/order-list';
import { SettingsFrame } from '../tiles/settings-frame';
import { TileLabel } from '../tiles/tile';

/** Whose charts the home page shows, and in which order. */
export function HomeRankingSettingsPage() {
  const texts = useTexts().settings.homeRankingSettings;
  const rankings = useContainer().read(homeRankingSettingsProvider.notifier);
  const { sourceOrder, isLoading } = useWatch(homeRankingSettingsProvider);
  return (
    <SettingsFrame title={texts.title} isLoading={isLoading}>
      <Typography variant="body2" color="textSecondary" sx={{ px: 2, pt: 2, pb: 1 }}>
        {texts.hint}
      </Typography>
      <OrderList
        order={sourceOrder}
        nameOf={SourceIds.displayNameFor}
        onReorder={(order) => void rankings.setSourceOrder(order)}
      >
        {(sourceId) => <RankingSource sourceId={sourceId} />}
      </OrderList>
    </SettingsFrame>
  );
}

function RankingSource({ sourceId }: { sourceId: string }) {
  const texts = useTexts().settings.homeRankingSettings;
  const rankings = useContainer().read(homeRankingSettingsProvider.notifier);
  const enabledSources = useWatch(enabledHomeRankingSourceOrderProvider);
  const isEnabled = enabledSources.includes(sourceId);
  const name = SourceIds.displayNameFor(sourceId);
  const status = (
    <Box component="span" sx={{ color: isEnabled ? 'primary.main' : undefined }}>
      {isEnabled ? texts.enabled : texts.disabled}
    </Box>
  );
  return (
    <>
      <Box sx={{ display: 'contents', color: isEnabled ? undefined : 'text.secondary' }}>
        <TileLabel Icon={sourceIconOf(sourceId)} title={name} subtitle={status} />
      </Box>
      <Switch
        checked={isEnabled}
        disabled={isEnabled && enabledSources.length === 1}
        onChange={(_, checked) => void rankings.toggleSource(sourceId, checked)}
        slotProps={{ input: { 'aria-label': name } }}
      />
    </>
  );
}
