import { playStation } from '../tools/steps/play-station';
import type { Tour } from '../tools/tour';

const ROOM = 21_700_001;

export const tour: Tour = async ({ qor, page, t, look, goTo, button }) => {
  await goTo(t.nav.radio);
  await playStation(qor, () => button(/Late Night Piano Radio/).click(), button(t.general.pause));
  await look('radio');

  qor.standIn.control.live[ROOM] = 0;
  await page.getByRole('main').getByText(t.radio.streamEnded).waitFor();
  await look('radio-waiting');
};
