import type { Track } from '../../../../data/models/track';
import type { Dialogs } from '../../dialogs/dialog-host';

/** Settles when the sheet is closed. Its code is fetched when it is first wanted. */
export async function showLyricsSearchSheet(dialogs: Dialogs, track: Track): Promise<void> {
  const { LyricsSearchSheet } = await import('./lyrics-search-sheet');
  await dialogs.open<never>((dialog) => <LyricsSearchSheet {...dialog} track={track} />);
}
