import SkipNextIcon from '@mui/icons-material/SkipNext';
import { Box, ButtonBase, Typography } from '@mui/material';
import { SourceIds } from '../../../data/models/source-ids';
import { useTexts } from '../../../i18n/use-texts';
import { platformProvider } from '../../../platform-provider';
import { upcomingTracksProvider } from '../../../providers/audio/player-selectors';
import { useContainer, useWatch } from '../../../state/react';
import { FOCUS_ABOVE_PICTURE, RADIUS } from '../../theme/layout';
import { AudioStreamInfoSection } from '../details/audio-stream-info-section';
import { CommentPager } from '../details/comment-pager';
import { DetailSections } from '../details/detail-sections';
import { DetailStatsRow } from '../details/detail-stats-row';
import { SectionHeader } from '../details/section-header';
import {
  countsOf,
  Description,
  DetailCover,
  DetailTitle,
  OwnerAvatar,
  type TrackDetailProps,
  useOpenChannel,
} from '../details/track-facts';
import { TrackThumbnail } from '../images/track-thumbnail';

export function PanelTrackDetail({ isRefreshing, ...shown }: TrackDetailProps & { readonly isRefreshing: boolean }) {
  const t = useTexts();
  const { detail } = shown;
  return (
    <Box sx={{ height: 1, overflowY: 'auto', p: 2.5, pb: 6.5 }}>
      <DetailCover
        {...shown}
        isLoading={isRefreshing}
        bottomRightBadge={<Duration>{detail.formattedDuration}</Duration>}
      />
      <Box sx={{ mt: 2.5 }}>
        <DetailTitle {...shown} lines={2} />
      </Box>
      <Owner {...shown} />
      <DetailStatsRow items={countsOf(shown, t)} alignment="space-evenly" />
      <DetailSections>
        <NextTrack />
        <Description detail={detail} />
        <CommentPager comments={detail.hotComments} title={t.trackDetail.topComments} autoScroll />
        <AudioStreamInfoSection />
      </DetailSections>
    </Box>
  );
}

function Duration({ children }: { children: string }) {
  return (
    <Box
      sx={{
        px: 1,
        py: 0.5,
        borderRadius: RADIUS.sm,
        bgcolor: 'rgb(0 0 0 / 0.75)',
        color: 'white',
        fontSize: 13,
        fontWeight: 500,
        lineHeight: 1.2,
      }}
    >
      {children}
    </Box>
  );
}

function Owner({ track, detail }: TrackDetailProps) {
  const container = useContainer();
  const openChannel = useOpenChannel({ track, detail });
  const avatar = <OwnerAvatar track={track} detail={detail} size={32} />;
  return (
    <Box sx={{ mt: 1.5, mb: 2, display: 'flex', alignItems: 'center', gap: 1.25 }}>
      {track.sourceType === SourceIds.netease ? (
        avatar
      ) : (
        <ButtonBase
          aria-label={detail.ownerName}
          onClick={openChannel}
          sx={{ border: 1, borderColor: 'outlineVariant', borderRadius: '50%', ...FOCUS_ABOVE_PICTURE }}
        >
          {avatar}
        </ButtonBase>
      )}
      <Typography variant="body2" noWrap sx={{ flex: 1, fontWeight: 500 }}>
        {detail.ownerName}
      </Typography>
      <Typography variant="caption" color="textSecondary">
        {detail.formattedPublishDate(container.read(platformProvider).clock.now())}
      </Typography>
    </Box>
  );
}

function NextTrack() {
  const t = useTexts();
  const track = useWatch(upcomingTracksProvider, ([next]) => next);
  if (!track) return null;
  return (
    <Box component="section">
      <SectionHeader icon={SkipNextIcon} title={t.trackDetail.nextTrack} />
      <Box sx={{ mt: 1.5, display: 'flex', alignItems: 'center', gap: 1.75 }}>
        <TrackThumbnail track={track} size={56} borderRadius={RADIUS.md} />
        <Box sx={{ minWidth: 0 }}>
          <Typography variant="body2" noWrap sx={{ fontWeight: 500 }}>
            {track.fullTitle}
          </Typography>
          <Typography variant="caption" component="p" color="textSecondary" noWrap sx={{ mt: 0.5 }}>
            {track.artist ?? t.player.unknownAuthor}
          </Typography>
        </Box>
      </Box>
    </Box>
  );
}
