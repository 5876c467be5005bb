import { BlurredCoverBackdrop } from '../player/blurred-cover-backdrop';

/** As in the mini player, so that it is there already. A blur needs no more. */
const SIZE = 160;

/** The cover of a station, as a backdrop. */
export function RadioBlurredBackdrop({ coverUrl }: { coverUrl: string | null }) {
  return <BlurredCoverBackdrop sources={coverUrl ? [{ url: coverUrl, size: SIZE }] : []} />;
}
