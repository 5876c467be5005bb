import DownloadDoneIcon from '@mui/icons-material/DownloadDone';
import { useTexts } from '../../../../i18n/use-texts';
import { downloadedCategoriesProvider } from '../../../../providers/download/downloaded-categories';
import { useContainer } from '../../../../state/react';
import { useIsShown } from '../../../handlers/use-is-shown';
import { useNavigation } from '../../../navigation/navigation';
import { ToolButton } from '../../../widgets/menus/tool-button';

/** Reads the disk anew, and then opens the page of what is downloaded. That also tells of a failed scan. */
export function DownloadedButton() {
  const t = useTexts();
  const container = useContainer();
  const navigation = useNavigation();
  const isShown = useIsShown();
  const open = async () => {
    container.invalidate(downloadedCategoriesProvider);
    await Promise.allSettled([container.read(downloadedCategoriesProvider.future)]);
    if (isShown()) navigation.open('/library/downloaded');
  };
  return <ToolButton label={t.library.downloaded} Icon={DownloadDoneIcon} onClick={() => void open()} />;
}
