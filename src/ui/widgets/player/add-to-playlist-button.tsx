import PlaylistAddIcon from '@mui/icons-material/PlaylistAdd';
import { useTexts } from '../../../i18n/use-texts';
import { currentTrackProvider } from '../../../providers/audio/player-selectors';
import { useWatch } from '../../../state/react';
import { useDialogs } from '../dialogs/dialog-host';
import { showAddToPlaylistSheet } from '../library/add-to-playlist-sheet';
import { ToolButton } from '../menus/tool-button';

/** For the track that plays. */
export function AddToPlaylistButton({ iconSize = 24 }: { iconSize?: number }) {
  const t = useTexts();
  const dialogs = useDialogs();
  const track = useWatch(currentTrackProvider);
  if (!track) return null;
  const add = () => showAddToPlaylistSheet(dialogs, [track]);
  return (
    <ToolButton label={t.general.addToPlaylist} Icon={PlaylistAddIcon} iconSize={iconSize} onClick={() => void add()} />
  );
}
