import PauseIcon from '@mui/icons-material/PauseRounded';
import PlayIcon from '@mui/icons-material/PlayArrowRounded';
import { ButtonBase, CircularProgress, IconButton, Tooltip } from '@mui/material';
import { useTexts } from '../../../i18n/use-texts';

export interface PlayPauseButtonProps {
  readonly isPlaying: boolean;
  /** Sound is on its way: the button turns, keeps the focus and takes no press. */
  readonly isLoading: boolean;
  readonly onPress: () => void;
}

/** The large round one of the full-screen players. */
export function PlayerPlayPauseButton({
  isPlaying,
  isLoading,
  isEnabled,
  onPress,
}: PlayPauseButtonProps & { readonly isEnabled: boolean }) {
  const { label, Icon } = useFace(isPlaying);
  const isDisabled = !isEnabled && !isLoading;
  return (
    <Tooltip title={label}>
      <span>
        <ButtonBase
          // The space bar pauses as soon as the player is open.
          autoFocus
          aria-label={label}
          aria-busy={isLoading}
          disabled={isDisabled}
          {...(!isLoading && { onClick: onPress })}
          sx={{
            width: 80,
            height: 80,
            borderRadius: '50%',
            bgcolor: isDisabled ? 'action.disabledBackground' : 'primary.main',
            color: isDisabled ? 'action.disabled' : 'primary.contrastText',
          }}
        >
          {isLoading ? (
            <CircularProgress aria-hidden color="inherit" size={32} thickness={4} />
          ) : (
            <Icon sx={{ fontSize: 40 }} />
          )}
        </ButtonBase>
      </span>
    </Tooltip>
  );
}

export function MiniPlayerPlayPauseButton({ isPlaying, isLoading, onPress }: PlayPauseButtonProps) {
  const { label, Icon } = useFace(isPlaying);
  return (
    <Tooltip title={label}>
      <IconButton
        aria-label={label}
        aria-busy={isLoading}
        {...(!isLoading && { onClick: onPress })}
        sx={{ width: 40, height: 40, p: 0, color: 'text.primary' }}
      >
        {isLoading ? <CircularProgress aria-hidden size={20} thickness={4} /> : <Icon sx={{ fontSize: 28 }} />}
      </IconButton>
    </Tooltip>
  );
}

function useFace(isPlaying: boolean) {
  const t = useTexts();
  return isPlaying ? { label: t.general.pause, Icon: PauseIcon } : { label: t.general.play, Icon: PlayIcon };
}
