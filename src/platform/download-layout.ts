// The names in the download folder, which the host reads back: a folder for each playlist, in it one for each video.

/** The folder of downloads that belong to no playlist. */
export const UNCATEGORIZED = '未分类';
/** Whatever the stream's container is. */
export const AUDIO_ENDING = '.m4a';
/** Follows the audio file's name while it is fetched. */
export const TEMPORARY_ENDING = '.downloading';
export const METADATA_FILE = 'metadata.json';
export const COVER_FILE = 'cover.jpg';
export const AVATAR_FILE = 'avatar.jpg';

interface PartOfVideo {
  readonly cid: number | null;
  /** Some parts of older libraries don't know it. */
  readonly pageCount: number | null;
  readonly pageNum: number | null;
  readonly parentTitle: string | null;
}

/** Parts that had this number before keep their files' names. For each name that is so taken, it has one more zero. */
export function audioFileName({ cid, pageCount, pageNum, parentTitle }: PartOfVideo, namesTaken = 0): string {
  // Parts from some backups know their video but not their place in it, and lie in its folder together.
  const number = pageNum ?? (parentTitle === null ? null : cid);
  const isPart = number !== null && Math.max(number, pageCount ?? 1) > 1;
  if (!isPart && namesTaken === 0) return `audio${AUDIO_ENDING}`;
  return `P${'0'.repeat(namesTaken)}${String(number ?? 1).padStart(2, '0')}${AUDIO_ENDING}`;
}

/** Each part of a video has its own. */
export function metadataFileName(audioName: string): string {
  const part = /^P[^.]*(?=\.)/.exec(audioName)?.[0];
  return part ? `metadata_${part}.json` : METADATA_FILE;
}

/** A file lies in the folder of its video, and that in the folder of its playlist. No name holds a separator. */
export function playlistFolderOf(audioPath: string): string {
  return audioPath.replace(/(?:[\\/][^\\/]*){2}$/, '');
}

/** Another file in the folder of a video. */
export function pathBeside(audioPath: string, name: string): string {
  return audioPath.replace(/[^/\\]*$/, name);
}

export function metadataPathOf(audioPath: string): string {
  return audioPath.replace(/[^/\\]*$/, metadataFileName);
}

/** A video's folder is named by its id, "_" and its title. */
export function extractSourceIdFromFolderName(folderName: string): string | null {
  const end = folderName.indexOf('_');
  return end > 0 ? folderName.slice(0, end) : null;
}
