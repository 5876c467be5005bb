import { memo } from 'react';
import { useTexts } from '../../../i18n/use-texts';
import type { AccountPlaylist } from '../../../services/library/remote/catalogs/playlist-catalog';
import { PlaylistChoiceRow, type PlaylistChoiceRowProps } from '../library/playlist-choice';

export interface AccountPlaylistRowProps
  extends Pick<PlaylistChoiceRowProps, 'Icon' | 'mark' | 'isChecking' | 'isDisabled' | 'isSettled'> {
  readonly playlist: AccountPlaylist;
  /** Whether the playlist is only partly loaded, and may contain more of the tracks than `mark` shows. */
  readonly isUnsure?: boolean;
  readonly onToggle: (id: string) => void;
}

export const AccountPlaylistRow = memo(function AccountPlaylistRow({
  playlist,
  isUnsure = false,
  onToggle,
  ...row
}: AccountPlaylistRowProps) {
  const t = useTexts();
  const { id, name, trackCount, coverUrl } = playlist;
  const count = t.account.trackCount({ n: trackCount });
  const subtitle = isUnsure ? `${count} · ${t.remote.notFullyRead}` : count;
  return (
    <PlaylistChoiceRow {...row} name={name} subtitle={subtitle} coverUrl={coverUrl} onClick={() => onToggle(id)} />
  );
});
