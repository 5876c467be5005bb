import ClockIcon from '@mui/icons-material/AccessTimeRounded';
import CalendarIcon from '@mui/icons-material/CalendarTodayRounded';
import ChevronRightIcon from '@mui/icons-material/ChevronRight';
import InfoIcon from '@mui/icons-material/InfoOutlined';
import MusicNoteIcon from '@mui/icons-material/MusicNoteOutlined';
import PersonIcon from '@mui/icons-material/Person';
import { Box, ButtonBase, Typography } from '@mui/material';
import { formatDuration } from '../../../core/formatting/duration';
import { SourceIds } from '../../../data/models/source-ids';
import type { Track } from '../../../data/models/track';
import { useTexts } from '../../../i18n/use-texts';
import { platformProvider } from '../../../platform-provider';
import { currentTrackProvider } from '../../../providers/audio/player-selectors';
import { trackDetailProvider } from '../../../providers/library/track-detail';
import { useContainer, useWatch } from '../../../state/react';
import { RADIUS } from '../../theme/layout';
import { AudioStreamInfoSection } from '../../widgets/details/audio-stream-info-section';
import { CommentPager } from '../../widgets/details/comment-pager';
import { DetailSections } from '../../widgets/details/detail-sections';
import { DetailStatsRow } from '../../widgets/details/detail-stats-row';
import {
  countsOf,
  Description,
  DetailCover,
  DetailTitle,
  OwnerAvatar,
  TitleRow,
  type TrackDetailProps,
  useOpenChannel,
} from '../../widgets/details/track-facts';
import { BottomSheet } from '../../widgets/dialogs/bottom-sheet';
import { type OpenDialog, useDialogs } from '../../widgets/dialogs/dialog-host';
import { ErrorBar } from '../../widgets/feedback/error-display';
import { LoadingPlaceholder } from '../../widgets/feedback/loading-placeholder';
import { ToolButton } from '../../widgets/menus/tool-button';

export function TrackInfoButton() {
  const t = useTexts();
  const dialogs = useDialogs();
  const open = () => dialogs.open<void>((dialog) => <TrackInfoSheet {...dialog} />);
  return <ToolButton label={t.player.info} Icon={InfoIcon} onClick={() => void open()} />;
}

/** Updates when the current track changes. */
function TrackInfoSheet(dialog: OpenDialog<void>) {
  const t = useTexts();
  const isSong = useWatch(currentTrackProvider, (track) => track?.sourceType === SourceIds.netease);
  return (
    <BottomSheet {...dialog} mode="snap" Icon={InfoIcon} title={isSong ? t.player.songInfo : t.player.videoInfo}>
      <Box sx={{ p: 2.5 }}>
        <Content />
        <DetailSections>
          <AudioStreamInfoSection />
        </DetailSections>
      </Box>
    </BottomSheet>
  );
}

function Content() {
  const track = useWatch(currentTrackProvider);
  const { detail, error } = useWatch(trackDetailProvider);
  if (!track) return <NoTrack />;
  if (detail) return <DetailContent track={track} detail={detail} />;
  return error === null ? <LoadingPlaceholder /> : <BasicInfoContent track={track} error={error} />;
}

function NoTrack() {
  const t = useTexts();
  return (
    <Box sx={{ p: 5, display: 'grid', justifyItems: 'center', gap: 2, color: 'onSurfaceVariant' }}>
      <MusicNoteIcon sx={{ fontSize: 48, opacity: 0.5 }} />
      <Typography>{t.player.noPlaybackInfo}</Typography>
    </Box>
  );
}

/** Shows the title, artist and duration if the details can't be loaded. */
function BasicInfoContent({ track, error }: { track: Track; error: string }) {
  const t = useTexts();
  const container = useContainer();
  const row = { display: 'flex', alignItems: 'center', gap: 1, color: 'onSurfaceVariant' };
  return (
    <>
      <TitleRow title={track.fullTitle} isVip={track.isVip} lines={2} />
      <Box sx={{ ...row, mt: 1 }}>
        <PersonIcon fontSize="small" />
        <Typography noWrap>{track.artist ?? t.player.unknownAuthor}</Typography>
      </Box>
      <Box sx={{ ...row, mt: 2, mb: 2.5 }}>
        <ClockIcon fontSize="small" titleAccess={t.trackDetail.duration} />
        <Typography variant="body2">{formatDuration(track.durationMs ?? 0)}</Typography>
      </Box>
      <ErrorBar
        type="general"
        message={error}
        onRetry={() => void container.read(trackDetailProvider.notifier).refresh()}
      />
    </>
  );
}

function DetailContent(shown: TrackDetailProps) {
  const t = useTexts();
  const { clock } = useContainer().read(platformProvider);
  const { detail } = shown;
  const stats = [
    ...countsOf(shown, t),
    { icon: CalendarIcon, label: t.trackDetail.published, value: detail.formattedPublishDate(clock.now()) },
    { icon: ClockIcon, label: t.trackDetail.duration, value: detail.formattedDuration },
  ];
  return (
    <>
      <Box sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 2 }}>
        <DetailCover {...shown} />
        <DetailTitle {...shown} lines={3} />
        <Uploader {...shown} />
        <DetailStatsRow items={stats} />
      </Box>
      <DetailSections>
        <Description detail={detail} />
        <CommentPager comments={detail.hotComments} title={t.player.topComments} />
      </DetailSections>
    </>
  );
}

function Uploader({ track, detail }: TrackDetailProps) {
  const openChannel = useOpenChannel({ track, detail });
  const row = { display: 'flex', alignItems: 'center', gap: 1.5, textAlign: 'start' };
  const owner = (
    <>
      <OwnerAvatar track={track} detail={detail} size={40} />
      <Typography component="span" noWrap sx={{ flex: 1, fontWeight: 500 }}>
        {detail.ownerName}
      </Typography>
    </>
  );
  if (track.sourceType === SourceIds.netease) return <Box sx={row}>{owner}</Box>;
  return (
    <ButtonBase onClick={openChannel} sx={{ ...row, borderRadius: RADIUS.pill }}>
      {owner}
      <ChevronRightIcon fontSize="small" sx={{ color: 'onSurfaceVariant' }} />
    </ButtonBase>
  );
}
