import { Notifier } from '../../state/notifier';
import { notifierProvider } from '../../state/provider';

/**
 * Whether a station is current, so that the frame shows the radio in place of the music. The radio's controller tells
 * it here, for the first screen is not to load that controller.
 */
export const showRadioPlaybackUiProvider = notifierProvider('showRadioPlaybackUi', () => new RadioPlaybackUi());

class RadioPlaybackUi extends Notifier<boolean> {
  protected build(): boolean {
    return false;
  }

  show(isShown: boolean): void {
    this.state = isShown;
  }
}
