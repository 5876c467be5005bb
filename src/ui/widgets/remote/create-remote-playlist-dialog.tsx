import LinkIcon from '@mui/icons-material/Link';
import LockIcon from '@mui/icons-material/Lock';
import PublicIcon from '@mui/icons-material/Public';
import {
  Button,
  DialogActions,
  DialogContent,
  DialogTitle,
  TextField,
  ToggleButton,
  ToggleButtonGroup,
} from '@mui/material';
import { type FormEvent, useState } from 'react';
import { useTexts } from '../../../i18n/use-texts';
import type { PrivacyStatus } from '../../../services/account/youtube/youtube-playlist-service';
import type { OpenDialog } from '../dialogs/dialog-host';
import { ModalDialog } from '../dialogs/modal-dialog';
import type { PlaylistServiceInfo } from './playlist-services';

const PRIVACIES = {
  PUBLIC: { Icon: PublicIcon, label: 'privacyPublic' },
  UNLISTED: { Icon: LinkIcon, label: 'privacyUnlisted' },
  PRIVATE: { Icon: LockIcon, label: 'privacyPrivate' },
} as const;

export interface NewRemotePlaylist {
  readonly name: string;
  readonly privacy: PrivacyStatus;
}

export function CreateRemotePlaylistDialog({
  service,
  ...dialog
}: OpenDialog<NewRemotePlaylist> & { service: PlaylistServiceInfo }) {
  const t = useTexts();
  const [name, setName] = useState('');
  const [privacy, setPrivacy] = useState(service.initialPrivacy);
  const hasName = name.trim() !== '';
  const confirm = (event: FormEvent) => {
    event.preventDefault();
    if (hasName) dialog.close({ name: name.trim(), privacy });
  };
  return (
    <ModalDialog {...dialog} maxWidth="xs">
      <form noValidate onSubmit={confirm}>
        <DialogTitle>{t.remote[service.createLabel]}</DialogTitle>
        <DialogContent>
          <TextField
            autoFocus
            fullWidth
            margin="dense"
            autoComplete="off"
            label={t.remote[service.nameHint]}
            value={name}
            onChange={({ target }) => setName(target.value)}
          />
          <ToggleButtonGroup
            exclusive
            fullWidth
            size="small"
            color="primary"
            value={privacy}
            onChange={(_, chosen: PrivacyStatus | null) => setPrivacy(chosen ?? privacy)}
            sx={{ mt: 1.5 }}
          >
            {service.privacies.map((value) => {
              const { Icon, label } = PRIVACIES[value];
              return (
                <ToggleButton
                  key={value}
                  value={value}
                  sx={{ flexDirection: { xs: 'column', sm: 'row' }, columnGap: 1 }}
                >
                  <Icon sx={{ fontSize: 18 }} />
                  {t.remote[label]}
                </ToggleButton>
              );
            })}
          </ToggleButtonGroup>
        </DialogContent>
        <DialogActions>
          <Button onClick={() => dialog.close()}>{t.general.cancel}</Button>
          <Button type="submit" variant="contained" disabled={!hasName}>
            {t.general.confirm}
          </Button>
        </DialogActions>
      </form>
    </ModalDialog>
  );
}
