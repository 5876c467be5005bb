import type { SvgIconComponent } from '@mui/icons-material';
import SourceOutlinedIcon from '@mui/icons-material/SourceOutlined';
import YouTubeIcon from '@mui/icons-material/YouTube';
import { createSvgIcon } from '@mui/material/utils';
import { useTexts } from '../../i18n/use-texts';

const BilibiliIcon = createSvgIcon(
  <path d="M7.2 2.3a1 1 0 0 1 1.4 0L11 4.7h2l2.4-2.4a1 1 0 1 1 1.4 1.4l-1 1H18a4 4 0 0 1 4 4V17a4 4 0 0 1-4 4H6a4 4 0 0 1-4-4V8.7a4 4 0 0 1 4-4h2.2l-1-1a1 1 0 0 1 0-1.4zM6 6.9a1.8 1.8 0 0 0-1.8 1.8V17A1.8 1.8 0 0 0 6 18.800h12a1.800 1.800 0 0 0 1.800-1.800V8.700A1.800 1.800 0 0 0 18 6.900zm2 3.600a1.100 1.100 0 0 1 1.100 1.100v1.300a1.100 1.100 0 0 1-2.200 0v-1.300A1.100 1.100 0 0 1 8 10.500zm8 0a1.100 1.100 0 0 1 1.100 1.100v1.300a1.100 1.100 0 0 1-2.200 0v-1.300a1.100 1.100 0 0 1 1.100-1.100z" />,
  'Bilibili',
);

const NetEaseIcon = createSvgIcon(
  <path
    fill="none"
    stroke="currentColor"
    strokeWidth="2"
    strokeLinecap="round"
    d="M17 3.600c-1.200-.900-3.300-.700-3.300 1.200 0 1.300 1.500 6.200 1.500 8.200a3.200 3.200 0 1 1-3.200-3.300c4 0 7.500 1.800 7.500 5.300 0 3.700-3.300 6-7.300 6-4.900 0-8.200-3.300-8.200-7.900 0-3.500 2.100-6.500 5.500-7.600"
  />,
  'NetEaseCloudMusic',
);

const SERVICES: Readonly<Record<string, { Icon: SvgIconComponent; name: 'bilibili' | 'youtube' | 'netease' }>> = {
  bilibili: { Icon: BilibiliIcon, name: 'bilibili' },
  youtube: { Icon: YouTubeIcon, name: 'youtube' },
  netease: { Icon: NetEaseIcon, name: 'netease' },
};

export function sourceIconOf(sourceType: string): SvgIconComponent {
  return SERVICES[sourceType]?.Icon ?? SourceOutlinedIcon;
}

/** The service that a track comes from. */
export function SourceBadge({ sourceType }: { sourceType: string }) {
  const t = useTexts();
  const service = SERVICES[sourceType];
  const Icon = sourceIconOf(sourceType);
  return (
    <Icon
      titleAccess={service ? t.importPlatform[service.name] : sourceType}
      sx={{ fontSize: 14, color: 'outline', flexShrink: 0 }}
    />
  );
}
