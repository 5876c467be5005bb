import AlbumIcon from '@mui/icons-material/Album';
import type { ReactNode } from 'react';
import { ImagePlaceholder } from './image-placeholder';
import { Picture } from './picture';

/** "compact": up to 120 pixels wide. "card": in a grid. "hero": across the page. */
export type PlaylistCoverVariant = 'compact' | 'card' | 'hero';

const TARGET_SIZES: Readonly<Record<PlaylistCoverVariant, number>> = { compact: 400, card: 720, hero: 1280 };

export interface PlaylistCoverImageProps {
  readonly localPath?: string | null | undefined;
  readonly networkUrl: string | null | undefined;
  readonly variant: PlaylistCoverVariant;
  readonly placeholder?: ReactNode;
}

/** Fills its box. */
export function PlaylistCoverImage({ localPath, networkUrl, variant, placeholder }: PlaylistCoverImageProps) {
  return (
    <Picture
      localPath={localPath}
      networkUrl={networkUrl}
      targetSize={TARGET_SIZES[variant]}
      placeholder={placeholder ?? <ImagePlaceholder Icon={AlbumIcon} />}
    />
  );
}
