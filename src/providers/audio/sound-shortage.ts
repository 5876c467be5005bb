import { platformProvider } from '../../platform-provider';
import { SoundShortage } from '../../services/audio/reporting/sound-shortage';
import { provider } from '../../state/provider';
import { ValueStream } from '../../state/stream';
import { audioControllerProvider } from './audio-controller';

/** Whether a player waits for sound. What can wait longer leaves the line to it. */
export const playerWaitsProvider = provider('playerWaits', () => new ValueStream(false));

/** Follows the player for as long as QOR runs. */
export const soundShortageProvider = provider('soundShortage', (ref) => {
  const { clock, images } = ref.watch(platformProvider);
  const playerWaits = ref.read(playerWaitsProvider);
  const shortage = new SoundShortage(clock, (isShort) => {
    playerWaits.emit(isShort);
    // It fails only when the host has gone.
    images.setPlayerWaits(isShort).catch(() => {});
  });
  ref.listen(audioControllerProvider, (player) => shortage.update(player));
  ref.onDispose(() => shortage.dispose());
  return shortage;
});
