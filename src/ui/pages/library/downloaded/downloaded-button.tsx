import DownloadDoneIcon from '@mui/icons-material/DownloadDone';
import { useTexts } from '../../../../i18n/use-texts';
import { downloadedCategoriesProvider } from '../../../../providers/download/downloaded-categories';
import { useContainer } from '../../../../state/react';
import { useNavigation } from '../../../navigation/navigation';
import { ToolButton } from '../../../widgets/menus/tool-button';

/** Reads the disk anew, and then opens the page of what is downloaded. That also tells of a failed scan. */
export function DownloadedButton() {
  const t = useTexts();
  const container = useContainer();
  const navigation = useNavigation();
  const open = async (button: Element) => {
    container.invalidate(downloadedCategoriesProvider);
    await Promise.allSettled([container.read(downloadedCategoriesProvider.future)]);
    // The person may have gone on to another page meanwhile.
    if (button.isConnected && !button.closest('[inert]')) navigation.open('/library/downloaded');
  };
  return (
    <ToolButton
      label={t.library.downloaded}
      Icon={DownloadDoneIcon}
      onClick={({ currentTarget }) => void open(currentTarget)}
    />
  );
}
