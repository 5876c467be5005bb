import AbcIcon from '@mui/icons-material/Abc';
import TitleIcon from '@mui/icons-material/Title';
import TranslateIcon from '@mui/icons-material/Translate';

export const DISPLAY_MODE_LOOKS = {
  original: { Icon: TitleIcon, label: 'displayOriginal' },
  preferTranslated: { Icon: TranslateIcon, label: 'displayPreferTranslated' },
  preferRomaji: { Icon: AbcIcon, label: 'displayPreferRomaji' },
} as const;
