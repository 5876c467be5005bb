import type { Tour } from '../tools/tour';

export const tour: Tour = async ({ qor, page, t, look, lookAt, goTo, button, dialog }) => {
  const { export: exporting, import: importing } = t.settings.backup;
  const path = page.getByRole('textbox', { name: t.pathChooser.path });
  const openDataFolder = async () => {
    await page.getByRole('listbox').waitFor();
    await path.fill(qor.folder);
    await path.press('Enter');
    await page.getByRole('option', { name: 'documents' }).waitFor();
  };

  await goTo(t.nav.settings);
  await button(exporting.title).click();
  await openDataFolder();
  await look('folder-chooser');
  await button(t.pathChooser.newFolder).click();
  await look('folder-chooser-new');
  await button(t.pathChooser.chooseFolder).click();
  await qor.toasts.waitFor(exporting.success({ path: '' }));

  await button(importing.title).click();
  await openDataFolder();
  await look('file-chooser');
  await page.getByRole('option', { name: 'qor_backup' }).click();
  await dialog(importing.preview).waitFor();
  await look('backup-preview');
  await button(importing.confirm).click();
  await dialog(importing.preview).waitFor({ state: 'hidden' });
  await lookAt('backup-result', dialog(importing.success));

  await button(t.settings.update.title).click();
  await lookAt('update', dialog(t.updateDialog.title));
};
