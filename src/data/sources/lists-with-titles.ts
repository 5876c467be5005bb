import { t } from '../../i18n/texts';
import type { LiveSearchResult } from '../models/live-room';
import type { Track } from '../models/track';
import type {
  DynamicPlaylistSource,
  LiveSource,
  MusicSource,
  PlaylistParsingSource,
  RankingSource,
  SearchSource,
  SourceId,
} from './capabilities';
import { checkTitles } from './check-answer';
import { SourceApiException } from './source-api-exception';

type Listing = readonly Track[] | { readonly tracks: readonly Track[] } | Pick<LiveSearchResult, 'rooms'>;

type ListingSource = SearchSource & PlaylistParsingSource & RankingSource & DynamicPlaylistSource & LiveSource;

/** The operations that answer with a `Listing`. */
const listingOperations: ReadonlySet<unknown> = new Set<keyof ListingSource>([
  'search',
  'parsePlaylist',
  'getRankingTracks',
  'fetchMixTracks',
  'searchLiveRooms',
]);

class UntitledListException extends SourceApiException {
  override readonly name = 'UntitledListException';

  constructor(override readonly sourceType: SourceId) {
    super(t.error.dataFormatError, 'api_error', 'unknown');
  }
}

/** The same source, which fails where it would list nothing but what has no title. */
export function withTitlesInLists<S extends MusicSource>(source: S): S {
  return new Proxy(source, {
    get(_, name) {
      const member: unknown = Reflect.get(source, name, source);
      if (typeof member !== 'function') return member;
      if (!listingOperations.has(name)) return member.bind(source);
      return async (...request: unknown[]) => {
        const listing: Listing = await member.apply(source, request);
        checkTitles(titlesIn(listing), () => new UntitledListException(source.sourceId));
        return listing;
      };
    },
  });
}

function titlesIn(listing: Listing): readonly string[] {
  // Rooms without a title are called by their hosts.
  if ('rooms' in listing) return listing.rooms.map(({ title, uname }) => title || uname);
  const tracks = 'tracks' in listing ? listing.tracks : listing;
  // Of what is gone at the service, the title may be gone too.
  return tracks.filter(({ title, isAvailable }) => isAvailable || title !== '').map(({ title }) => title);
}
