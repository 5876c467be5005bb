import AddIcon from '@mui/icons-material/Add';
import { Box } from '@mui/material';
import { userMessageFor } from '../../../core/errors/user-message';
import { useTexts } from '../../../i18n/use-texts';
import { allPlaylistsProvider } from '../../../providers/library/playlist-list';
import { knownOf } from '../../../state/async-value';
import { useContainer, useWatch } from '../../../state/react';
import { usePlaylistCardActions } from '../../handlers/use-playlist-card-actions';
import { useNavigation } from '../../navigation/navigation';
import { HorizontalScrollSection } from '../../widgets/layout/horizontal-scroll-section';
import { StoredPlaylistCard } from '../../widgets/library/stored-playlist-card';
import { CaptionedCard } from './captioned-card';
import { FailedSection, HomeSection } from './home-section';

const MOST_PLAYLISTS = 20;

export function RecentPlaylistsSection({ cardWidth }: { cardWidth: number }) {
  const t = useTexts();
  const container = useContainer();
  const navigation = useNavigation();
  const actions = usePlaylistCardActions();
  const known = useWatch(allPlaylistsProvider, knownOf);
  const title = t.home.myPlaylists;
  if (!known) return null;
  if (known.status === 'error') {
    const retry = () => container.invalidate(allPlaylistsProvider);
    return <FailedSection title={title} message={userMessageFor(known.error)} onRetry={retry} />;
  }
  const playlists = known.value.slice(0, MOST_PLAYLISTS);
  const goToLibrary = () => navigation.begin('/library');
  return (
    <HomeSection title={title} link={playlists.length > 0 && { label: t.home.viewAll, onClick: goToLibrary }}>
      <HorizontalScrollSection itemWidth={cardWidth}>
        {playlists.length > 0 ? (
          playlists.map((playlist) => <StoredPlaylistCard key={playlist.id} playlist={playlist} actions={actions} />)
        ) : (
          <CaptionedCard caption={t.home.createPlaylist} onClick={goToLibrary}>
            <Box sx={{ height: 1, display: 'grid', placeContent: 'center', color: 'onSurfaceVariant' }}>
              <AddIcon sx={{ fontSize: 32 }} />
            </Box>
          </CaptionedCard>
        )}
      </HorizontalScrollSection>
    </HomeSection>
  );
}
