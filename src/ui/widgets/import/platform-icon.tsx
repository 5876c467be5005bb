import type { SvgIconComponent } from '@mui/icons-material';
import { createSvgIcon } from '@mui/material/utils';
import { useTexts } from '../../../i18n/use-texts';
import { QQMusicIcon, sourceIconOf } from '../badges/source-badge';

const SpotifyIcon = createSvgIcon(
  <g fill="none" stroke="currentColor" strokeWidth="1.8" strokeLinecap="round">
    <circle cx="12" cy="12" r="10" />
    <path d="M6.5 9.2c3.7-1.1 7.7-.8 11 1.1M7.2 12.5c3.1-.9 6.4-.6 9.2 1M7.9 15.7c2.5-.6 5-.4 7.3.9" />
  </g>,
  'Spotify',
);

const ICONS: Readonly<Record<string, SvgIconComponent>> = { spotify: SpotifyIcon, qqMusic: QQMusicIcon };

export function PlatformIcon({ platform }: { platform: string }) {
  const names: Readonly<Record<string, string>> = useTexts().importPlatform;
  const Icon = ICONS[platform] ?? sourceIconOf(platform);
  return <Icon titleAccess={names[platform]} color="primary" sx={{ fontSize: 18 }} />;
}
