import type { Locator, Page } from 'playwright-core';
import type { Texts } from '../src/i18n/zh-cn';

/** Leads past every view of QOR, through the library of the demonstration. `look` is called at each. */
export async function tour(page: Page, t: Texts, look: (name: string) => Promise<void>): Promise<void> {
  const button = (name: string | RegExp) => page.getByRole('button', { name }).first();
  const menuItem = (name: string) => page.getByRole('menuitem', { name });
  const dialog = (name: string) => page.getByRole('dialog', { name });
  const goTo = (name: string) => page.getByRole('navigation').getByRole('button', { name }).click();
  /** Looks at a menu, a sheet or a dialog, which Escape closes. */
  const lookAt = async (name: string, overlay: Locator) => {
    await overlay.waitFor();
    await look(name);
    await page.keyboard.press('Escape');
    await overlay.waitFor({ state: 'hidden' });
  };

  await goTo(t.nav.search);
  await look('search');
  await page.getByRole('search').getByRole('textbox').fill('Ferry Kumo');
  await page.keyboard.press('Enter');
  const video = button(new RegExp(`^Three Rooms .*${t.importPlatform.bilibili}`));
  await video.click();
  await button(t.general.pause).waitFor();
  await button(t.general.collapse).waitFor();
  await look('search-results');
  await video.click({ button: 'right' });
  await lookAt('track-menu', page.getByRole('menu'));
  await video.focus();
  await page.keyboard.down('Space');
  await page.getByRole('checkbox').first().waitFor();
  await page.keyboard.up('Space');
  await look('selection');
  await button(t.selectionMode.exitMode).click();

  await goTo(t.nav.library);
  const playlist = page.getByRole('main').getByRole('button', { name: /^Night Ferry/ });
  await playlist.waitFor();
  await look('library');
  await button(t.library.main.sortPlaylists).click();
  await look('library-sorting');
  await button(t.library.main.finishSort).click();
  await playlist.click({ button: 'right' });
  await menuItem(t.library.main.deletePlaylist).click();
  await lookAt('playlist-delete', page.getByRole('alertdialog'));
  await playlist.click({ button: 'right' });
  await menuItem(t.library.main.editPlaylist).click();
  await button(t.library.createPlaylist.clickToChangeCover).click();
  await lookAt('playlist-cover', dialog(t.library.coverPicker.title));
  await lookAt('playlist-edit', dialog(t.library.createPlaylist.editTitle));
  await playlist.click();
  await button(t.library.addAll).click();
  await look('playlist');

  await goTo(t.nav.queue);
  await button(t.player.next).click();
  await button(t.general.pause).waitFor();
  await look('queue');
  await button(t.player.openPlayer).click();
  const player = dialog(t.trackDetail.nowPlaying);
  await player.getByRole('button', { name: t.general.addToPlaylist }).click();
  await lookAt('add-to-playlist', dialog(t.addToPlaylistDialog.title));
  await player.getByRole('button', { name: t.general.more }).click();
  await menuItem('1.0x').click();
  await lookAt('player-speed', page.getByRole('menu'));
  await lookAt('player', player);
  await button(t.queue.clear).click();
  await page.getByRole('alertdialog').getByRole('button', { name: t.queue.clearButton }).click();
  await look('queue-empty');
}

/** Waits until pictures are there and nothing moves but what moves for ever. */
export async function untilStill(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const isPassing = ({ effect, playState }: Animation) =>
      playState === 'running' && effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY;
    let awaited: Promise<unknown>[];
    do {
      // What has just changed is drawn first, and moves then.
      await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
      const images = [...document.images].filter(({ complete }) => !complete);
      const animations = document.getAnimations().filter(isPassing);
      awaited = [...images.map((image) => image.decode()), ...animations.map(({ finished }) => finished)];
      await Promise.allSettled(awaited);
    } while (awaited.length > 0);
  });
}
