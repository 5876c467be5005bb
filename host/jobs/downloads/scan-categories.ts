import { basename, dirname, join } from 'node:path';
import * as v from 'valibot';
import type { DownloadedCategory } from '../../../src/platform/download-jobs';
import {
  AUDIO_ENDING,
  COVER_FILE,
  displayNameOf,
  METADATA_FILE,
  UNCATEGORIZED,
} from '../../../src/services/download/download-layout';
import { byCodeUnits, type Entry, entriesOf, filesBelow, readMetadata } from './folder-entries';

const titlesSchema = v.object({ parentTitle: v.nullish(v.string()), title: v.nullish(v.string()) });

/** The folders that hold audio, by name; that of the downloads without a playlist last. */
export async function scanCategories(baseDir: string): Promise<DownloadedCategory[]> {
  const rank = ({ folderName }: DownloadedCategory) => Number(folderName === UNCATEGORIZED);
  return entriesOf(baseDir)
    .folders.map(describe)
    .filter(({ trackCount }) => trackCount > 0)
    .sort((a, b) => rank(a) - rank(b) || byCodeUnits(a.displayName, b.displayName));
}

function describe({ name: folderName, path: folderPath }: Entry): DownloadedCategory {
  const files = filesBelow(folderPath);
  const covers = files.filter(({ name, path }) => name === COVER_FILE && dirname(dirname(path)) === folderPath);
  const [first] = covers
    .map(({ path }) => ({ path, title: titleOfVideo(dirname(path)) }))
    .sort((a, b) => byCodeUnits(a.title, b.title));
  return {
    folderName,
    displayName: displayNameOf(folderName),
    trackCount: files.filter(({ name }) => name.endsWith(AUDIO_ENDING)).length,
    coverPath: first?.path ?? null,
    folderPath,
  };
}

function titleOfVideo(folder: string): string {
  const { success, output } = v.safeParse(titlesSchema, readMetadata(join(folder, METADATA_FILE)));
  return (success ? (output.parentTitle ?? output.title) : null) ?? basename(folder);
}
