import { useEffect, useId, useRef, useState } from 'react';
import { importPlaylistProvider } from '../../../../providers/import/link-import';
import type { AccountPlaylist } from '../../../../services/library/remote/catalogs/playlist-catalog';
import { useContainer, useWatch } from '../../../../state/react';

export interface AccountImportStep {
  readonly name: string;
  /** From 1. */
  readonly number: number;
  readonly totalCount: number;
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
  async function run(playlists: readonly AccountPlaylist[]): Promise<{ importedCount: number; hasFailed: boolean }> {
    let importedCount = 0;
    try {
      for (const [index, { name, url }] of playlists.entries()) {
        if (isCancelled.current) break;
        setStep({ name, number: index + 1, totalCount: playlists.length });
        if (await importer.importFromUrl(url, true)) importedCount += 1;
      }
      return { importedCount, hasFailed: false };
    } catch {
      return { importedCount, hasFailed: true };
    } finally {
      setStep(null);
    }
  }

  return { step, progress, run };
}
