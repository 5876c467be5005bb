import InfoOutlinedIcon from '@mui/icons-material/InfoOutlined';
import LyricsIcon from '@mui/icons-material/Lyrics';
import OpenInNewIcon from '@mui/icons-material/OpenInNew';
import { Box } from '@mui/material';
import { useRef } from 'react';
import { useTexts } from '../../../i18n/use-texts';
import { useContainer, useWatch } from '../../../state/react';
import { lyricsWindowProvider } from '../../lyrics-window/lyrics-window-service';
import { type OffsetBarSwitch, useLyricsMenu } from '../lyrics/use-lyrics-menu';
import { ActionMenuButton } from '../menus/action-menu';
import { ToolButton } from '../menus/tool-button';
import { AddToPlaylistButton } from '../player/add-to-playlist-button';

export type PanelSide = 'details' | 'lyrics' | 'lyricsWithOffsetBar';

export function PanelActions({ side, onChange }: { side: PanelSide; onChange: (side: PanelSide) => void }) {
  const t = useTexts();
  const showsLyrics = side !== 'details';
  const isOn = side === 'lyricsWithOffsetBar';
  return (
    <>
      {showsLyrics ? (
        <>
          <LyricsMenuButton offsetBar={{ isOn, toggle: () => onChange(isOn ? 'lyrics' : 'lyricsWithOffsetBar') }} />
          <LyricsWindowButton />
        </>
      ) : (
        <AddToPlaylistButton iconSize={20} />
      )}
      <ToolButton
        label={showsLyrics ? t.player.info : t.lyrics.lyrics}
        Icon={showsLyrics ? InfoOutlinedIcon : LyricsIcon}
        iconSize={20}
        onClick={() => onChange(showsLyrics ? 'details' : 'lyrics')}
      />
    </>
  );
}

function LyricsMenuButton({ offsetBar }: { offsetBar: OffsetBarSwitch }) {
  const place = useRef<HTMLDivElement>(null);
  const menu = useLyricsMenu(offsetBar, place);
  return (
    <Box ref={place} sx={{ '& svg': { m: '2px', fontSize: 20 } }}>
      <ActionMenuButton {...menu} />
    </Box>
  );
}

function LyricsWindowButton() {
  const t = useTexts();
  const container = useContainer();
  const isOpen = useWatch(lyricsWindowProvider);
  const service = container.read(lyricsWindowProvider.notifier);
  return (
    <ToolButton
      label={isOpen ? t.lyrics.closeLyricsWindow : t.lyrics.openLyricsWindow}
      Icon={OpenInNewIcon}
      iconSize={20}
      isOn={isOpen}
      onClick={() => (isOpen ? service.close() : void service.open(container))}
    />
  );
}
