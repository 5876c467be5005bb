import { playStation } from '../tools/steps/play-station';
import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ qor, page, t, look, lookAt, goTo, button, dialog }) => {
  await goTo(t.nav.radio);
  await playStation(qor, () => button(/Late Night Piano Radio/).click(), button(t.general.pause));
  await page.setViewportSize({ width: 1600, height: 900 });
  await button(t.trackDetail.expandPanel).click();
  await page.getByRole('heading', { name: t.trackDetail.streamerAnnouncement }).waitFor();
  await look('radio-panel');

  await button(t.player.openPlayer).click();
  await button(t.radio.info).click();
  await lookAt('live-room-info', dialog(t.radio.liveRoomInfo));
  await lookAt('radio-player', dialog(t.trackDetail.nowPlaying));
};
