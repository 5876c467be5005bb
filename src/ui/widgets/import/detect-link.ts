import type { SourceId } from '../../../data/sources/capabilities';
import type { PlaylistSource } from '../../../data/sources/playlist_import/playlist-import-source';
import { sourceManagerProvider } from '../../../data/sources/source-manager';
import {
  looksLikeYouTubeMixShorthand,
  parseYouTubeMixShorthandSeedId,
} from '../../../services/import/links/mix-shorthand';
import { playlistImportServiceProvider } from '../../../services/import/matching/playlist-import-service';
import type { Container } from '../../../state/container';

/** The playlist of an internal link is played by its own service; the songs of an external one must be matched. */
export type DetectedLink =
  | { readonly kind: 'internal'; readonly platform: SourceId }
  | { readonly kind: 'external'; readonly platform: PlaylistSource };

export function detectLink(container: Container, link: string): DetectedLink | null {
  if (looksLikeYouTubeMixShorthand(link)) {
    return parseYouTubeMixShorthandSeedId(link) ? { kind: 'internal', platform: 'youtube' } : null;
  }
  const service = container.read(sourceManagerProvider).sourceTypeForUrl(link);
  if (service) return { kind: 'internal', platform: service };
  const platform = container.read(playlistImportServiceProvider).detectSource(link);
  return platform && { kind: 'external', platform };
}
