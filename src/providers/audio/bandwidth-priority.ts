import { platformProvider } from '../../platform-provider';
import { BandwidthPriority } from '../../services/audio/reporting/bandwidth-priority';
import { provider } from '../../state/provider';
import { ValueStream } from '../../state/stream';
import { audioControllerProvider } from './audio-controller';

/** Whether downloads must pause, because the player is low on audio data. */
export const playerNeedsBandwidthProvider = provider('playerNeedsBandwidth', () => new ValueStream(false));

/**
 * Updates `playerNeedsBandwidthProvider` for as long as QOR runs. Also reports a shortage to the host, which then loads
 * fewer images at a time.
 */
export const bandwidthPriorityProvider = provider('bandwidthPriority', (ref) => {
  const { clock, images } = ref.watch(platformProvider);
  const playerNeedsBandwidth = ref.read(playerNeedsBandwidthProvider);
  const priority = new BandwidthPriority(clock, (needsBandwidth) => {
    playerNeedsBandwidth.emit(needsBandwidth);
    // Only fails if the host is gone.
    images.setPlayerNeedsBandwidth(needsBandwidth).catch(() => {});
  });
  ref.listen(audioControllerProvider, (player) => priority.update(player));
  ref.onDispose(() => priority.dispose());
  return priority;
});
