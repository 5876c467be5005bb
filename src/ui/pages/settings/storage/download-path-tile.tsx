import DriveFileMoveOutlinedIcon from '@mui/icons-material/DriveFileMoveOutlined';
import FolderOutlinedIcon from '@mui/icons-material/FolderOutlined';
import InfoOutlinedIcon from '@mui/icons-material/InfoOutlined';
import { Box, Button, DialogActions, DialogContent, DialogTitle, Typography } from '@mui/material';
import { userMessageFor } from '../../../../core/errors/user-message';
import { useTexts } from '../../../../i18n/use-texts';
import { downloadPathProvider } from '../../../../providers/download/download-path';
import { dataOf } from '../../../../state/async-value';
import { useWatch } from '../../../../state/react';
import { RADIUS } from '../../../theme/layout';
import { type OpenDialog, useDialogs } from '../../../widgets/dialogs/dialog-host';
import { ModalDialog } from '../../../widgets/dialogs/modal-dialog';
import { showDownloadPathSetupDialog } from '../../../widgets/download-folder/download-path-setup-dialog';
import { MenuSheet } from '../../../widgets/menus/action-menu';
import { Tile } from '../tiles/tile';
import { ChangeDownloadPathDialog } from './change-download-path-dialog';

export function DownloadPathTile() {
  const t = useTexts();
  const { title, loadFailed, changePath, pathInfo } = t.settings.downloadPath;
  const dialogs = useDialogs();
  const stored = useWatch(downloadPathProvider);
  const path = dataOf(stored);

  const offer = async () => {
    const actions = [
      { id: 'change', icon: DriveFileMoveOutlinedIcon, label: path ? changePath : t.downloadPathSetup.title },
      { id: 'info', icon: InfoOutlinedIcon, label: pathInfo },
    ];
    const chosen = await dialogs.open<string>((sheet) => <MenuSheet {...sheet} title={title} actions={actions} />);
    if (chosen === 'info') await dialogs.open<never>((dialog) => <PathInfoDialog {...dialog} path={path} />);
    else if (chosen && path) await dialogs.open<never>((dialog) => <ChangeDownloadPathDialog {...dialog} />);
    else if (chosen) await showDownloadPathSetupDialog(dialogs);
  };
  const unknown = stored.status === 'error' ? loadFailed({ error: userMessageFor(stored.error) }) : t.general.loading;
  return (
    <Tile
      Icon={FolderOutlinedIcon}
      title={title}
      {...(path === undefined
        ? { subtitle: unknown, trailing: null, isBusy: true }
        : { subtitle: path || t.general.notSet })}
      onClick={offer}
    />
  );
}

function PathInfoDialog({ path, ...dialog }: OpenDialog<never> & { path: string | null | undefined }) {
  const t = useTexts();
  const { pathInfoTitle, pathChangeWarning } = t.settings.downloadPath;
  return (
    <ModalDialog {...dialog} maxWidth="xs">
      <FolderOutlinedIcon color="primary" sx={{ fontSize: 32, mx: 'auto', mt: 3 }} />
      <DialogTitle sx={{ pt: 1.5, textAlign: 'center' }}>{pathInfoTitle}</DialogTitle>
      <DialogContent>
        <Box
          sx={{
            p: 1.5,
            borderRadius: RADIUS.md,
            bgcolor: 'surfaceContainerHighest',
            color: 'onSurfaceVariant',
            font: '13px/1.5 monospace',
            overflowWrap: 'anywhere',
            userSelect: 'text',
          }}
        >
          {path || t.general.notSet}
        </Box>
        {path && (
          <Typography variant="caption" color="textSecondary" sx={{ mt: 1.5, display: 'flex', gap: 1 }}>
            <InfoOutlinedIcon sx={{ fontSize: 16, mt: 0.25 }} />
            {pathChangeWarning}
          </Typography>
        )}
      </DialogContent>
      <DialogActions>
        <Button variant="contained" onClick={() => dialog.close()}>
          {t.general.confirm}
        </Button>
      </DialogActions>
    </ModalDialog>
  );
}
