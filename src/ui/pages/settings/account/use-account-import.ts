import { useEffect, useId, useRef, useState } from 'react';
import { t } from '../../../../i18n/texts';
import { importPlaylistProvider } from '../../../../providers/import/link-import';
import { isEmptyOrInaccessible } from '../../../../services/import/import-exception';
import type { AccountPlaylist } from '../../../../services/library/remote/catalogs/playlist-catalog';
import { useContainer, useWatch } from '../../../../state/react';

export interface AccountImportStep {
  readonly name: string;
  /** From 1. */
  readonly number: number;
  readonly totalCount: number;
}

interface AccountImportOutcome {
  readonly importedCount: number;
  /** The names of those that turned out to be empty or inaccessible. */
  readonly emptyNames: readonly string[];
  /** Says of which playlists not all songs came. */
  readonly warnings: readonly string[];
  readonly hasFailed: boolean;
}

/** Imports playlists of an account one after the other, for as long as it is wanted and none fails. */
export function useAccountImport(isWanted: boolean) {
  const container = useContainer();
  const provider = importPlaylistProvider(`account-import-${useId()}`);
  const progress = useWatch(provider, (state) => state.progress);
  const importer = container.read(provider.notifier);
  const [step, setStep] = useState<AccountImportStep | null>(null);
  const isCancelled = useRef(false);

  useEffect(() => {
    if (!isWanted) return;
    isCancelled.current = false;
    return () => {
      isCancelled.current = true;
      importer.cancelImport();
    };
  }, [isWanted, importer]);

  /** The importer itself tells the library of each playlist, and the log of a failure. */
  async function run(playlists: readonly AccountPlaylist[]): Promise<AccountImportOutcome> {
    let importedCount = 0;
    const emptyNames: string[] = [];
    const warnings: string[] = [];
    try {
      for (const [index, { name, url }] of playlists.entries()) {
        if (isCancelled.current) break;
        setStep({ name, number: index + 1, totalCount: playlists.length });
        try {
          const result = await importer.importFromUrl(url, true);
          if (result) importedCount += 1;
          if (result?.shortfall) warnings.push(`${name}: ${t.library.importPlaylist.notAllCame(result.shortfall)}`);
        } catch (error) {
          if (!isEmptyOrInaccessible(error)) return { importedCount, emptyNames, warnings, hasFailed: true };
          emptyNames.push(name);
        }
      }
      return { importedCount, emptyNames, warnings, hasFailed: false };
    } finally {
      setStep(null);
    }
  }

  return { step, progress, run };
}
