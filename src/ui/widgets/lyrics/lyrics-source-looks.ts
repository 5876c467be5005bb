import type { SvgIconComponent } from '@mui/icons-material';
import LibraryMusicOutlinedIcon from '@mui/icons-material/LibraryMusicOutlined';
import type { Texts } from '../../../i18n/zh-cn';
import { QQMusicIcon, sourceIconOf } from '../badges/source-badge';

export function lyricsSourceIconOf(source: string): SvgIconComponent {
  if (source === 'qqmusic') return QQMusicIcon;
  return source === 'lrclib' ? LibraryMusicOutlinedIcon : sourceIconOf(source);
}

export function lyricsSourceNameOf(source: string, { lyrics }: Texts): string {
  if (source === 'qqmusic') return lyrics.sourceQQMusic;
  return source === 'netease' ? lyrics.sourceNetease : lyrics.sourceLrclib;
}
