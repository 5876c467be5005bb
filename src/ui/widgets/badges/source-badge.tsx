import type { SvgIconComponent } from '@mui/icons-material';
import SourceOutlinedIcon from '@mui/icons-material/SourceOutlined';
import YouTubeIcon from '@mui/icons-material/YouTube';
import { createSvgIcon } from '@mui/material/utils';
import { useTexts } from '../../../i18n/use-texts';

const BilibiliIcon = createSvgIcon(
  <path d="M7.2 2.3a1 1 0 0 1 1.4 0L11 4.7h2l2.4-2.4a1 1 0 1 1 1.4 1.4l-1 1H18a4 4 0 0 1 4 4V17a4 4 0 0 1-4 4H6a4 4 0 0 1-4-4V8.7a4 4 0 0 1 4-4h2.2l-1-1a1 1 0 0 1 0-1.4zM6 6.9a1.8 1.8 0 0 0-1.8 1.8V17A1.8 1.8 0 0 0 6 18.8h12a1.8 1.8 0 0 0 1.8-1.8V8.7A1.8 1.8 0 0 0 18 6.9zm2 3.6a1.1 1.1 0 0 1 1.1 1.1v1.3a1.1 1.1 0 0 1-2.2 0v-1.3A1.1 1.1 0 0 1 8 10.5zm8 0a1.1 1.1 0 0 1 1.1 1.1v1.3a1.1 1.1 0 0 1-2.2 0v-1.3a1.1 1.1 0 0 1 1.1-1.1z" />,
  'Bilibili',
);

const NetEaseIcon = createSvgIcon(
  <path
    fill="none"
    stroke="currentColor"
    strokeWidth="2"
    strokeLinecap="round"
    d="M17 3.6c-1.2-.9-3.3-.7-3.3 1.2 0 1.3 1.5 6.2 1.5 8.2a3.2 3.2 0 1 1-3.2-3.3c4 0 7.5 1.8 7.5 5.3 0 3.7-3.3 6-7.3 6-4.9 0-8.2-3.3-8.2-7.9 0-3.5 2.1-6.5 5.5-7.6"
  />,
  'NetEaseCloudMusic',
);

export const QQMusicIcon = createSvgIcon(
  <path
    fillRule="evenodd"
    d="M12 2a10 10 0 1 0 0 20 10 10 0 0 0 0-20zm-2.4 5.8C12 7.5 14 6.5 15.5 5c-.2 2-1.4 3.5-3.4 4.2l2.7 5.2c.9 1.9-.6 4-3.1 4-1.9 0-3.3-1.1-3.3-2.7 0-1.9 2-3.1 4.1-2.7z"
  />,
  'QQMusic',
);

const ICONS = { bilibili: BilibiliIcon, youtube: YouTubeIcon, netease: NetEaseIcon };

function isService(sourceType: string): sourceType is keyof typeof ICONS {
  return Object.hasOwn(ICONS, sourceType);
}

export function sourceIconOf(sourceType: string): SvgIconComponent {
  return isService(sourceType) ? ICONS[sourceType] : SourceOutlinedIcon;
}

export function SourceBadge({ sourceType }: { sourceType: string }) {
  const t = useTexts();
  const Icon = sourceIconOf(sourceType);
  return (
    <Icon
      titleAccess={isService(sourceType) ? t.importPlatform[sourceType] : sourceType}
      sx={{ fontSize: 14, color: 'outline', flexShrink: 0 }}
    />
  );
}
