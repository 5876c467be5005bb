import { Notifier } from '../../state/notifier';
import { notifierProvider } from '../../state/provider';

/**
 * Whether a station is current. If so, the app shell shows the radio instead of the music. Set by the radio controller,
 * so that the first screen doesn't need to load the controller.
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
