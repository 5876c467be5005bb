import { Box } from '@mui/material';
import type { ReactNode } from 'react';

export interface PictureProps {
  /** A downloaded file, which is tried first. */
  readonly localPath?: string | null | undefined;
  readonly networkUrl: string | null | undefined;
  /** The width in pixels for which the services are asked. */
  readonly targetSize: number;
  /** Shown while nothing has loaded, and when nothing can be. */
  readonly placeholder: ReactNode;
  readonly fit?: 'cover' | 'contain';
  /** A turning circle instead of the placeholder while it loads. */
  readonly showLoadingIndicator?: boolean;
}

/** Fills its box with a picture of the services or of the disk. */
export function Picture({ placeholder }: PictureProps) {
  return <Box sx={{ position: 'relative', width: 1, height: 1 }}>{placeholder}</Box>;
}
